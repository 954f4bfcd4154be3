import { Mark, type Node } from 'prosemirror-model';
import { AddMarkStep, RemoveMarkStep, ReplaceStep, type Step } from 'prosemirror-transform';
import { sharedEnds } from '../../../src/notes/align';

// The steps that turn one line of text into another, word by word: a word that stays keeps the caret that stands in it.

/** Lines that differ in more words, or are longer, are replaced from the first difference to the last. */
const MOST_DIFFERENT_WORDS = 200;
const LONGEST_LINE = 10_000;

/** A stretch of the old text, and what stands in its place. */
interface Change {
  from: number;
  to: number;
  nowFrom: number;
  nowTo: number;
}

const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' });
const wordsOf = (text: string) => Array.from(segmenter.segment(text), ({ segment }) => segment);

/**
 * Myers' diff: the fewest words to take out and put in, from the end to the start: index in the old words, index in the new
 * ones, and whether a new word comes in there. Each pass allows for one more difference and notes how far every way has come.
 */
function wordEdits(was: string[], now: string[]): Array<[at: number, nowAt: number, comesIn: boolean]> | null {
  const passes: Array<Map<number, number>> = [];
  let reached = new Map([[1, 0]]);
  const comesIn = (shift: number, edits: number, far: Map<number, number>) =>
    shift === -edits || (shift !== edits && far.get(shift - 1)! < far.get(shift + 1)!);
  for (let edits = 0; edits <= MOST_DIFFERENT_WORDS; edits++) {
    passes.push(reached);
    const next = new Map<number, number>();
    for (let shift = -edits; shift <= edits; shift += 2) {
      let at = comesIn(shift, edits, reached) ? reached.get(shift + 1)! : reached.get(shift - 1)! + 1;
      while (at < was.length && at - shift < now.length && was[at] === now[at - shift]) at++;
      next.set(shift, at);
      if (at < was.length || at - shift < now.length) continue;

      const found: Array<[number, number, boolean]> = [];
      for (let left = edits, back = shift; left > 0; left--) {
        const isIn = comesIn(back, left, passes[left]);
        back += isIn ? 1 : -1;
        const before = passes[left].get(back)!;
        found.push([before, before - back, isIn]);
      }
      return found;
    }
    reached = next;
  }
  return null;
}

function placesOf(words: string[]): number[] {
  let end = 0;
  return [0, ...words.map((word) => (end += word.length))];
}

/** From the end to the start, neighbours as one. */
function wordChanges(before: string, after: string): Change[] | null {
  const [was, now] = [wordsOf(before), wordsOf(after)];
  const [places, nowPlaces] = [placesOf(was), placesOf(now)];
  const changes: Change[] = [];
  const edits = wordEdits(was, now);
  for (const [at, nowAt, comesIn] of edits ?? []) {
    const [from, nowFrom] = [places[at], nowPlaces[nowAt]];
    const [to, nowTo] = [places[comesIn ? at : at + 1], nowPlaces[comesIn ? nowAt + 1 : nowAt]];
    const last = changes.at(-1);
    if (last?.from === to && last.nowFrom === nowTo) Object.assign(last, { from, nowFrom });
    else changes.push({ from, to, nowFrom, nowTo });
  }
  return edits && changes;
}

/** A change around the caret becomes two, so that as much of what stands beside it as can be stays there. */
function partAtCaret(change: Change, caret: number, before: string, after: string): Change[] {
  const { from, to, nowFrom, nowTo } = change;
  if (caret <= from || caret >= to) return [change];
  let [most, place] = [0, nowFrom];
  for (let at = nowFrom; at <= nowTo; at++) {
    let [left, right] = [0, 0];
    while (left < Math.min(caret - from, at - nowFrom) && before[caret - 1 - left] === after[at - 1 - left]) left++;
    while (right < Math.min(to - caret, nowTo - at) && before[caret + right] === after[at + right]) right++;
    if (left + right > most) [most, place] = [left + right, at];
  }
  return [
    { from: caret, to, nowFrom: place, nowTo },
    { from, to: caret, nowFrom, nowTo: place },
  ];
}

function changesOf(before: string, after: string, caret: number): Change[] {
  const isLong = Math.max(before.length, after.length) > LONGEST_LINE;
  const shared = sharedEnds(before, after);
  // Something came in or went at one place: no words to look at.
  const isOne = shared.start + shared.end === Math.min(before.length, after.length);
  const whole = { from: 0, to: before.length, nowFrom: 0, nowTo: after.length };
  const changes = (isLong || isOne ? null : wordChanges(before, after)) ?? [whole];
  const parts = changes.flatMap((change) => partAtCaret(change, caret, before, after));
  const trimmed = parts.map(({ from, to, nowFrom, nowTo }) => {
    const { start, end } = sharedEnds(before.slice(from, to), after.slice(nowFrom, nowTo));
    return { from: from + start, to: to - end, nowFrom: nowFrom + start, nowTo: nowTo - end };
  });
  return trimmed.filter(({ from, to, nowFrom, nowTo }) => to > from || nowTo > nowFrom);
}

/** Marks for a text that stays, whose first letter stands at `from` in the old line and at `nowFrom` in the new one. */
function markSteps(was: Node, now: Node, place: number, from: number, nowFrom: number, length: number): Step[] {
  const steps: Step[] = [];
  if (!length) return steps;
  was.nodesBetween(from, from + length, (old, oldAt) => {
    const [start, end] = [Math.max(oldAt, from), Math.min(oldAt + old.nodeSize, from + length)];
    now.nodesBetween(nowFrom + start - from, nowFrom + end - from, (wanted, wantedAt) => {
      if (Mark.sameSet(old.marks, wanted.marks)) return;
      const at = wantedAt - nowFrom + from;
      const [first, last] = [place + Math.max(at, start), place + Math.min(at + wanted.nodeSize, end)];
      for (const mark of old.marks) if (!mark.isInSet(wanted.marks)) steps.push(new RemoveMarkStep(first, last, mark));
      for (const mark of wanted.marks) if (!mark.isInSet(old.marks)) steps.push(new AddMarkStep(first, last, mark));
    });
  });
  return steps;
}

/** From the end to the start; the text of `was` begins at `place`, and `caret` counts from there. */
export function textSteps(was: Node, now: Node, place: number, caret: number): Step[] {
  const steps: Step[] = [];
  let end = was.content.size;
  for (const { from, to, nowFrom, nowTo } of changesOf(was.textContent, now.textContent, caret)) {
    steps.push(...markSteps(was, now, place, to, nowTo, end - to));
    steps.push(new ReplaceStep(place + from, place + to, now.slice(nowFrom, nowTo)));
    end = from;
  }
  return [...steps, ...markSteps(was, now, place, 0, 0, end)];
}
