import { toggleMark } from 'prosemirror-commands';
import { type Command, EditorState, TextSelection, type Transaction } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { type NoteYDocBinding, openBody } from '../../../src/notes/noteBinding';
import { RandomNotes } from '../../../tests/randomNotes';
import { insertBlock, keys, toggleCodeBlock } from './commands';
import { blocksJsonOf, caretAt, nodeOfBlocks } from './documents';
import { HeldSteps } from './heldSteps';
import { keepCaret, patch } from './patch';
import { schema } from './schema';

// Two phones edit one note. All words consist of the same few letters, so that a diff easily confuses them.

const TEXT = '<p>aab aab baa</p><p>aab</p><pre><code>aab aab</code></pre><p>baa aab</p>';
const LIST = '<ul><li><p>baa aab</p></li><li><p>aab</p></li></ul>';

/** The real editor's logic, without a page. */
class Writer {
  private readonly note: NoteYDocBinding;
  private state: EditorState;
  private readonly held = new HeldSteps();

  constructor(
    private readonly random: RandomNotes,
    html: string,
  ) {
    this.note = openBody(null, html);
    // Random, since it decides which of two words inserted at one place comes first: that of the lower client id.
    this.note.ydoc.clientID = random.below(2 ** 32);
    this.state = EditorState.create({ doc: nodeOfBlocks(this.note.doc()) });
  }

  get stored() {
    return this.note.encodedState();
  }
  get html() {
    return this.note.toHtml();
  }

  private readonly dispatch = (tr: Transaction) => {
    this.state = this.state.apply(tr);
    if (!tr.docChanged) return;
    this.held.rebase(tr.mapping);
    const whole = this.held.appliedTo(this.state.doc);
    this.note.applyDoc(JSON.parse(blocksJsonOf(whole)), caretAt(whole, this.held.map(this.state.selection.head)));
  };

  private select(from: number, to = from) {
    this.dispatch(this.state.tr.setSelection(TextSelection.create(this.state.doc, from, to)));
  }

  /** Moves the caret between two words, or to an end of a line. */
  goSomewhere() {
    const places: number[] = [];
    this.state.doc.descendants((node, at) => {
      if (!node.isTextblock) return;
      const text = node.textBetween(0, node.content.size, '', '\n');
      for (let offset = 0; offset <= text.length; offset++)
        if (!text[offset - 1]?.trim() || !text[offset]?.trim()) places.push(at + 1 + offset);
    });
    this.select(this.random.pick(places));
  }

  /** Does something other than writing. With `moves`, that may also bring words into another line. */
  act({ moves }: { moves: boolean }) {
    this.goSomewhere();
    const { $head } = this.state.selection;
    const run = (command: Command) => command(this.state, this.dispatch);
    const picture = schema.nodes.image.create({ attachmentId: `p${this.random.below(1e6)}` });
    const moving = [
      () => run(keys.Enter),
      () => run(keys.Backspace),
      () => this.dispatch(insertBlock(this.state, picture)),
    ];
    this.random.pick([
      ...(moves ? moving : []),
      () => run(toggleCodeBlock),
      () => {
        this.select($head.pos, Math.min($head.pos + 3, $head.end()));
        run(toggleMark(schema.marks.bold));
      },
    ])();
  }

  write(word: string, afterLetter = () => {}) {
    this.goSomewhere();
    for (const letter of this.random.chance(50) ? `${word} ` : ` ${word}`) {
      this.dispatch(this.state.tr.insertText(letter));
      afterLetter();
    }
  }

  hear(stored: string, isComposing = false) {
    const before = this.html;
    this.note.applyRemoteUpdate(stored);
    if (this.html === before) return;
    const { held } = this;
    const { selection, doc } = this.state;
    patch((step) => held.hold(step), held.appliedTo(doc), nodeOfBlocks(this.note.doc()), held.map(selection.head));
    if (!isComposing) this.showHeld();
  }

  /** What was held back while a word was composed. */
  showHeld() {
    const { tr, selection } = this.state;
    for (const step of this.held.take()) tr.step(step);
    keepCaret(tr, selection);
    this.state = this.state.apply(tr);
  }
}

const wordOf = (number: number) => `x${(number + 8).toString(2).replaceAll('0', 'a').replaceAll('1', 'b')}z`;

function exchange([first, second]: Writer[]) {
  const stored = first.stored;
  first.hear(second.stored);
  second.hear(stored);
}

function expectWhole(writers: Writer[], words: number, seed: number) {
  exchange(writers);
  exchange(writers);
  const [html, other] = writers.map((writer) => writer.html);
  expect(other, `seed ${seed}`).toBe(html);
  const text = html.replace(/<\/?(strong|code)>/g, '');
  const torn = Array.from({ length: words }, (_, at) => wordOf(at)).filter((word) => !text.includes(word));
  expect(torn, `seed ${seed}: ${html}`).toEqual([]);
}

test('every word stands whole, whatever two writers without a connection do to its line', { timeout: 120_000 }, () => {
  for (let seed = 0; seed < 200; seed++) {
    const random = new RandomNotes(seed);
    const writers = [new Writer(random, TEXT + LIST), new Writer(random, TEXT + LIST)];
    let words = 0;
    for (let round = 0; round < 3; round++) {
      for (const writer of writers)
        for (let deed = 0; deed < 2; deed++) {
          if (random.chance(40)) writer.write(wordOf(words++));
          else writer.act({ moves: true });
        }
      exchange(writers);
    }
    expectWhole(writers, words, seed);
  }
});

test('a word stays whole when its line is made code or marked while it is written', { timeout: 120_000 }, () => {
  for (let seed = 0; seed < 100; seed++) {
    const random = new RandomNotes(seed);
    const writers = [new Writer(random, TEXT), new Writer(random, TEXT)];
    for (let word = 0; word < 4; word++) {
      const [writer, other] = random.chance(50) ? writers : [...writers].reverse();
      /** States that were sent and have not arrived. A later one replaces the one before it. */
      const mail = new Map<Writer, string>();
      let acts = 1;
      writer.write(wordOf(word), () => {
        if (random.chance(15) && acts-- > 0) other.act({ moves: false });
        for (const [from, to] of [
          [writer, other],
          [other, writer],
        ]) {
          if (random.chance(25)) mail.set(to, from.stored);
          if (random.chance(25) && mail.has(to)) to.hear(mail.get(to)!);
        }
      });
      exchange(writers);
    }
    expectWhole(writers, 4, seed);
  }
});

test('what comes in while a word is composed waits for its end, and changes nothing else by that', {
  timeout: 120_000,
}, () => {
  const play = (seed: number, isComposing: boolean) => {
    const random = new RandomNotes(seed);
    const [writer, other] = [new Writer(random, TEXT), new Writer(random, TEXT)];
    for (let word = 0; word < 3; word++) {
      writer.write(wordOf(word), () => {
        if (random.chance(30)) other.write(wordOf(8 + random.below(8)));
        if (random.chance(50)) writer.hear(other.stored, isComposing);
      });
      writer.showHeld();
      exchange([writer, other]);
    }
    return writer.html;
  };
  for (let seed = 0; seed < 100; seed++) expect(play(seed, true), `seed ${seed}`).toBe(play(seed, false));
});
