// The block document of a note's body: the one form in which the app reasons about it. The HTML text and the
// collaborative document that are stored and synced are made from it and read back into it.

/** The order decides how marks stand in a run and how their elements nest in HTML. */
export const SIMPLE_MARK_ORDER = ['bold', 'italic', 'underline', 'strike', 'code', 'highlight'] as const;
export type SimpleMark = (typeof SIMPLE_MARK_ORDER)[number];

export interface LinkMark {
  type: 'link';
  href: string;
}
export type Mark = SimpleMark | LinkMark;

/** A line break inside a block is a "\n" in the text. */
export interface InlineRun {
  text: string;
  marks: Mark[];
}

export interface ListBlock {
  type: 'bulletList' | 'orderedList';
  items: NoteBlock[][];
}
export interface CheckItem {
  checked: boolean;
  inline: InlineRun[];
}
export interface FileChipBlock {
  type: 'fileChip';
  attachmentId: string;
  fileName: string;
  /** Bytes. */
  fileSize: number;
  fileMime: string;
}
export type NoteBlock =
  | { type: 'paragraph'; inline: InlineRun[] }
  | { type: 'heading'; level: number; inline: InlineRun[] }
  | ListBlock
  | { type: 'checkList'; items: CheckItem[] }
  | { type: 'blockquote'; content: NoteBlock[] }
  | { type: 'codeBlock'; text: string }
  | { type: 'image'; attachmentId: string }
  | FileChipBlock;

/** Documents are immutable values: no function changes one that it was given. */
export type NoteDoc = NoteBlock[];

export function isLinkMark(mark: unknown): mark is LinkMark {
  return typeof mark === 'object' && mark !== null && (mark as LinkMark).type === 'link';
}

/** Simple marks in their fixed order, each once, then the last link that has an address. */
export function normalizeMarks(marks: readonly Mark[] | null | undefined): Mark[] {
  if (!marks?.length) return [];
  let link: LinkMark | null = null;
  for (const mark of marks) if (isLinkMark(mark) && mark.href) link = { type: 'link', href: mark.href };
  const simple: Mark[] = SIMPLE_MARK_ORDER.filter((mark) => marks.includes(mark));
  return link ? [...simple, link] : simple;
}

const markKey = (mark: Mark) => (isLinkMark(mark) ? `link ${mark.href}` : mark);

const sameMarks = (a: readonly Mark[], b: readonly Mark[]) =>
  a.length === b.length && a.every((mark, index) => markKey(mark) === markKey(b[index]));

export function marksEqual(a: readonly Mark[] | null | undefined, b: readonly Mark[] | null | undefined): boolean {
  return sameMarks(normalizeMarks(a), normalizeMarks(b));
}

/** Drops empty runs and joins neighbours with the same marks. */
export function normalizeInline(runs: readonly InlineRun[] | null | undefined): InlineRun[] {
  const kept: InlineRun[] = [];
  for (const run of runs ?? []) {
    if (!run?.text) continue;
    const marks = normalizeMarks(run.marks);
    const last = kept.at(-1);
    if (last && sameMarks(last.marks, marks)) last.text += run.text;
    else kept.push({ text: run.text, marks });
  }
  return kept;
}

/** Null for a block of an unknown type. */
export function normalizeBlock(block: NoteBlock): NoteBlock | null {
  switch (block?.type) {
    case 'paragraph':
      return { type: 'paragraph', inline: normalizeInline(block.inline) };
    case 'heading':
      return { type: 'heading', level: block.level, inline: normalizeInline(block.inline) };
    case 'bulletList':
    case 'orderedList':
      return { type: block.type, items: (block.items ?? []).map((item) => normalizeDoc(item)) };
    case 'checkList':
      return {
        type: 'checkList',
        items: (block.items ?? []).map((item) => ({ checked: item.checked, inline: normalizeInline(item.inline) })),
      };
    case 'blockquote':
      return { type: 'blockquote', content: normalizeDoc(block.content) };
    case 'codeBlock':
      return { type: 'codeBlock', text: block.text };
    case 'image':
      return { type: 'image', attachmentId: block.attachmentId };
    case 'fileChip': {
      const { attachmentId, fileName, fileSize, fileMime } = block;
      return { type: 'fileChip', attachmentId, fileName, fileSize, fileMime };
    }
    default:
      return null;
  }
}

/** Blocks of unknown types become null, so that indices stay the same; readers of the result skip them. */
export function normalizeDoc(doc: readonly NoteBlock[] | null | undefined): NoteDoc {
  return (doc ?? []).map(normalizeBlock) as NoteDoc;
}

/** Deep equality of JSON values. */
export function sameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => sameValue(a[key as keyof typeof a], b[key as keyof typeof b]))
  );
}

export function blocksEqual(a: NoteBlock, b: NoteBlock): boolean {
  return sameValue(a, b) || sameValue(normalizeBlock(a), normalizeBlock(b));
}

export function docsEqual(a: readonly NoteBlock[], b: readonly NoteBlock[]): boolean {
  return a.length === b.length && a.every((block, index) => blocksEqual(block, b[index]));
}

export function emptyDoc(): NoteDoc {
  return [{ type: 'paragraph', inline: [] }];
}

/** Whether the body has nothing to show. Accepts any value, but only an array of blocks can be blank. */
export function isBlankNoteBody(blocks: unknown): boolean {
  return (
    Array.isArray(blocks) &&
    (blocks as NoteDoc).every((block) => block?.type === 'paragraph' && !inlineToPlainText(block.inline ?? []).trim())
  );
}

export function inlineToPlainText(runs: readonly InlineRun[]): string {
  return runs.map((run) => run.text).join('');
}

/** Every block from top to bottom, those in list items and quotes included. */
export function* blocksOf(doc: readonly NoteBlock[] | null | undefined): Generator<NoteBlock> {
  for (const block of doc ?? []) {
    if (!block) continue;
    yield block;
    if (block.type === 'bulletList' || block.type === 'orderedList') {
      for (const item of block.items) yield* blocksOf(item);
    } else if (block.type === 'blockquote') {
      yield* blocksOf(block.content);
    }
  }
}

/** The ids of pictures and files in document order, with duplicates. */
export function collectAttachmentIds(doc: readonly NoteBlock[] | null | undefined): string[] {
  const ids: string[] = [];
  for (const block of blocksOf(doc)) {
    if (block.type === 'image' || block.type === 'fileChip') ids.push(block.attachmentId);
  }
  return ids;
}

/** The ids of pictures alone, with duplicates. */
export const imageAttachmentIdsOf = (doc: readonly NoteBlock[] | null | undefined): string[] =>
  [...blocksOf(doc)].flatMap((block) => (block.type === 'image' ? [block.attachmentId] : []));
