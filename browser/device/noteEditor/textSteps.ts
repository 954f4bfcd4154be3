import { Mark, type Node } from 'prosemirror-model';
import { AddMarkStep, RemoveMarkStep, ReplaceStep, type Step } from 'prosemirror-transform';
import { pairInOrder, sharedEnds, sharedParts } from '../../../src/notes/align';

// Steps that turn one line of text into another, word by word, so that a caret in an unchanged word stays there.

/** Beyond this many words, the text from the first difference to the last is replaced: `pairInOrder` would pair by place. */
const MOST_WORDS = 200;

/** A range of the old text, and the range of the new text that replaces it. */
interface Change {
  from: number;
  to: number;
  nowFrom: number;
  nowTo: number;
}

const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' });
const wordsOf = (text: string) => Array.from(segmenter.segment(text), ({ segment }) => segment);

function placesOf(words: string[]): number[] {
  let end = 0;
  return [0, ...words.map((word) => (end += word.length))];
}

/** The ranges between the words that stay, from the end to the start. */
function wordChanges(before: string, after: string): Change[] {
  const [was, now] = [wordsOf(before), wordsOf(after)];
  const [places, nowPlaces] = [placesOf(was), placesOf(now)];
  const { start, end } = sharedParts(was.length, now.length, (at, nowAt) => was[at] === now[nowAt]);
  const [old, wanted] = [was.slice(start, was.length - end), now.slice(start, now.length - end)];
  const isShort = Math.max(old.length, wanted.length) <= MOST_WORDS;
  const pairs = isShort ? pairInOrder(old, wanted, (word, other) => (word === other ? word.length : 0)) : [];
  let [to, nowTo] = [was.length - end, now.length - end];
  return [...pairs.reverse(), [-1, -1]].map(([at, nowAt]) => {
    const [from, nowFrom] = [start + at + 1, start + nowAt + 1];
    const change = { from: places[from], to: places[to], nowFrom: nowPlaces[nowFrom], nowTo: nowPlaces[nowTo] };
    [to, nowTo] = [from - 1, nowFrom - 1];
    return change;
  });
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
  const shared = sharedEnds(before, after);
  // Text was inserted or deleted at one place only, so words need not be compared.
  const isOne = shared.start + shared.end === Math.min(before.length, after.length);
  const whole = { from: 0, to: before.length, nowFrom: 0, nowTo: after.length };
  const changes = isOne ? [whole] : wordChanges(before, after);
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
