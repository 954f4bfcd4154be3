import { Mark, type Node } from 'prosemirror-model';
import { AddMarkStep, RemoveMarkStep, ReplaceStep, type Step } from 'prosemirror-transform';
import { sharedEnds } from '../../../src/notes/align';

// Steps that turn one line of text into another, word by word, so that a caret in an unchanged word stays there.

/** Lines that differ in more words, or are longer, are replaced from the first difference to the last. */
const MOST_DIFFERENT_WORDS = 200;
const LONGEST_LINE = 10_000;

/** A range of the old text, and the range of the new text that replaces it. */
interface Change {
  from: number;
  to: number;
  nowFrom: number;
  nowTo: number;
}

const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' });
const wordsOf = (text: string) => Array.from(segmenter.segment(text), ({ segment }) => segment);

/**
 * Myers' diff: the fewest words to delete and insert, from the end to the start. An entry holds the indices in the old
 * and the new words, and whether a word is inserted. Each pass allows one more edit and notes how far each path gets.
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

/** The changed ranges from the end to the start, with adjacent edits merged. */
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

/** Splits a change around the caret in two, so that as much text as possible stays beside the caret. */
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
  // Text was inserted or deleted at one place only, so words need not be compared.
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

/** Steps that adapt the marks of unchanged text. It begins at `from` in the old line, at `nowFrom` in the new one. */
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

/** The steps that turn line `was`, whose text begins at `place`, into `now`. `caret` is relative to `place`. */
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
