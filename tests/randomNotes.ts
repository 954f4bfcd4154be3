import {
  type InlineRun,
  type Mark,
  type NoteBlock,
  type NoteDoc,
  normalizeDoc,
  SIMPLE_MARK_ORDER,
} from '../src/notes/noteDoc';

/** Note documents of every shape that the editor holds; the same seed gives the same ones. */
export class RandomNotes {
  private state: number;

  constructor(seed: number) {
    this.state = (seed + 1) * 0x9e3779b1;
  }

  /** From 0 up to, not including, `end`. */
  below(end: number): number {
    this.state = Math.imul(this.state ^ (this.state >>> 15), 0x2c1b3c6d) + 0x6d2b79f5;
    const mixed = Math.imul(this.state ^ (this.state >>> 13), 0x297a2d39);
    return ((mixed ^ (mixed >>> 16)) >>> 0) % end;
  }

  chance(percent: number): boolean {
    return this.below(100) < percent;
  }

  pick<T>(values: readonly T[]): T {
    return values[this.below(values.length)];
  }

  private many<T>(least: number, most: number, make: () => T): T[] {
    return Array.from({ length: least + this.below(most - least + 1) }, make);
  }

  text(): string {
    const words = [
      'pienas',
      'žąsis',
      '日本語',
      '👩‍🌾',
      'a & b',
      '<b>',
      '"x"',
      '&amp;',
      ' ',
      '\u00a0',
      'two words',
      '😀😁',
    ];
    return this.many(1, 3, () => this.pick(words)).join('');
  }

  marks(): Mark[] {
    const simple: Mark[] = SIMPLE_MARK_ORDER.filter(() => this.chance(15));
    return this.chance(10) ? [...simple, { type: 'link', href: `https://a.lt/?q="${this.below(9)}"&x` }] : simple;
  }

  inline(): InlineRun[] {
    return this.many(0, 3, () => ({ text: this.text() + (this.chance(15) ? '\n' : ''), marks: this.marks() }));
  }

  private file(): NoteBlock {
    const attachmentId = `id-${this.below(1000)}`;
    if (this.chance(50)) return { type: 'image', attachmentId };
    return {
      type: 'fileChip',
      attachmentId,
      fileName: `${this.text()}.pdf`,
      fileSize: this.below(9999),
      fileMime: 'a/b',
    };
  }

  block(depth = 0, inList = false): NoteBlock {
    const kind = this.below(depth > 3 ? 5 : 9);
    const blocks = (least: number, list: boolean) => this.many(least, 3, () => this.block(depth + 1, list));
    if (kind === 1) return { type: 'heading', level: 1 + this.below(6), inline: this.inline() };
    if (kind === 2) return { type: 'codeBlock', text: this.pick(['', 'if (a < b) {\n\n}\n', 'x', '\n']) };
    if (kind === 3) return this.file();
    if (kind === 4) {
      return { type: 'checkList', items: this.many(1, 3, () => ({ checked: this.chance(50), inline: this.inline() })) };
    }
    if (kind === 5 || kind === 6) {
      const type = kind === 5 ? 'bulletList' : 'orderedList';
      return { type, items: this.many(1, 3, () => blocks(1, true)) };
    }
    if (kind === 7 && depth === 0 && !inList) {
      return { type: 'blockquote', content: this.many(1, 3, () => this.block(1, true)) };
    }
    return { type: 'paragraph', inline: this.inline() };
  }

  doc(): NoteDoc {
    return normalizeDoc(this.many(1, 6, () => this.block()));
  }

  /** A small change of the kind that a user makes between two reports of the editor. */
  edit(doc: NoteDoc, word = this.text(), depth = 0): NoteDoc {
    const at = this.below(doc.length);
    const block = doc[at];
    const replaced = (...blocks: NoteBlock[]) => normalizeDoc([...doc.slice(0, at), ...blocks, ...doc.slice(at + 1)]);
    if (this.chance(15)) return replaced(block, this.block(depth, depth > 0));
    if (this.chance(10) && doc.length > 1) return replaced();
    if (block.type === 'bulletList' || block.type === 'orderedList') {
      const item = this.below(block.items.length);
      const items = block.items.map((blocks, index) =>
        index === item && blocks.length ? this.edit(blocks, word, depth + 1) : blocks,
      );
      return replaced({ ...block, items });
    }
    if (block.type === 'blockquote') return replaced({ ...block, content: this.edit(block.content, word, depth + 1) });
    if (block.type === 'codeBlock') return replaced({ ...block, text: block.text + word });
    if (block.type === 'checkList') {
      const items = block.items.map((item) => (this.chance(50) ? { ...item, checked: !item.checked } : item));
      return replaced({ ...block, items: this.chance(30) ? [...items, { checked: false, inline: [] }] : items });
    }
    if (!('inline' in block)) return doc;
    if (this.chance(15)) {
      const breakAt = this.below(block.inline.length + 1);
      const after: NoteBlock = { type: 'paragraph', inline: block.inline.slice(breakAt) };
      return replaced({ ...block, inline: block.inline.slice(0, breakAt) }, after);
    }
    const run = this.below(block.inline.length + 1);
    const edited = block.inline.flatMap((old, index) => {
      if (index !== run) return [old];
      const cut = this.below([...old.text].length + 1);
      const characters = [...old.text];
      const [before, after] = [characters.slice(0, cut).join(''), characters.slice(cut).join('')];
      if (this.chance(20)) return [{ text: before, marks: old.marks }];
      if (this.chance(25))
        return [
          { text: before, marks: this.marks() },
          { text: after, marks: old.marks },
        ];
      return [
        { text: before, marks: old.marks },
        { text: word, marks: this.marks() },
        { text: after, marks: old.marks },
      ];
    });
    return replaced({
      ...block,
      inline: run === block.inline.length ? [...edited, { text: word, marks: [] }] : edited,
    });
  }
}
