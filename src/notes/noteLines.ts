import { isRecord } from '../lib/keyed';
import { canonicalDoc } from './canonicalDoc';
import {
  emptyDoc,
  type FileChipBlock,
  type InlineRun,
  type Mark,
  type NoteBlock,
  type NoteDoc,
  normalizeInline,
  sameValue,
} from './noteDoc';

// The document as the native editor sees it: lines of text, one for each paragraph, line of a list item, line of code
// and attachment. A body may be edited only if converting it to lines and back does not change it.

/** Stands for a picture or file in a line's text: the object replacement character. */
const ATTACHMENT_CHAR = '\ufffc';
const BULLET_MARKER = '• ';
const CHECK_MARKER = '☐ ';
const CHECKED_MARKER = '☑ ';
export const LIST_KINDS = ['bulletList', 'orderedList', 'checkList'] as const;
export type ListKind = (typeof LIST_KINDS)[number];

type Attachment = { type: 'image'; attachmentId: string } | FileChipBlock;
export type LineRun = { text: string; marker: true } | { text: string; attachment: Attachment } | InlineRun;

export type Leaf =
  | { type: 'paragraph' | 'image' | 'fileChip' | 'none' }
  | { type: 'heading'; level: number }
  /** `id` is the block's path, which keeps neighbouring code blocks apart. */
  | { type: 'codeBlock'; id: string };

export interface LineTag {
  leaf: Leaf;
  /** The path of the top-level quote around the line. */
  quote?: string;
  /** The lists around the line, outermost first. */
  lists?: Array<{ kind: ListKind; id: string }>;
  /** Set on the first line of a list item. */
  marker?: true;
  checked?: boolean;
  /** The marks of the line break at the end of the line. Only set if that break lies inside a block. */
  br?: Mark[];
  trailing?: true;
}

export interface NoteLine {
  text: string;
  tag: LineTag;
  runs: LineRun[];
}

const fieldsOf = (value: unknown): Record<string, any> => (isRecord(value) ? value : {});
const listOr = (value: unknown): any[] => (Array.isArray(value) ? value : []);
const hasText = (value: unknown): value is { text: string } => isRecord(value) && typeof value.text === 'string';

function markerFor(kind: string, index: number, checked: boolean): string {
  if (kind === 'checkList') return checked ? CHECKED_MARKER : CHECK_MARKER;
  return kind === 'orderedList' ? `${index + 1}. ` : BULLET_MARKER;
}

/** The readable text in a block of unknown type. */
export function plainTextOf(value: unknown): string {
  if (!isRecord(value)) return '';
  if (typeof value.text === 'string') return value.text;
  if (Array.isArray(value.inline)) return value.inline.map((run) => (hasText(run) ? run.text : '')).join('');
  return [...listOr(value.items), ...listOr(value.content)].flat().map(plainTextOf).filter(Boolean).join('\n');
}

const headingLevel = (level: unknown) =>
  typeof level === 'number' && Number.isFinite(level) ? Math.min(Math.max(Math.round(level), 1), 6) : 1;

const textRunsOf = (runs: unknown): InlineRun[] =>
  normalizeInline(
    listOr(runs)
      .filter(hasText)
      .map((run) => ({ text: run.text, marks: listOr((run as Partial<InlineRun>).marks) })),
  );

interface Segment {
  runs: InlineRun[];
  br?: Mark[];
}

function splitAtBreaks(runs: readonly InlineRun[]): Segment[] {
  const segments: Segment[] = [{ runs: [] }];
  for (const { text, marks } of runs) {
    text.split('\n').forEach((piece, index) => {
      if (index) {
        segments.at(-1)!.br = [...marks];
        segments.push({ runs: [] });
      }
      if (piece) segments.at(-1)!.runs.push({ text: piece, marks: [...marks] });
    });
  }
  return segments;
}

type Place = Pick<LineTag, 'quote' | 'lists'>;
interface Marker {
  text: string;
  checked?: boolean;
}

class LineWriter {
  readonly lines: NoteLine[] = [];

  private line(leaf: Leaf, place: Place, runs: LineRun[], more: Partial<LineTag> = {}): void {
    this.lines.push({ text: runs.map((run) => run.text).join(''), tag: { leaf, ...place, ...more }, runs });
  }

  private textLines(block: Record<string, any>, place: Place, marker?: Marker): void {
    splitAtBreaks(textRunsOf(block.inline)).forEach(({ runs, br }, index) => {
      const leaf: Leaf =
        block.type === 'heading' ? { type: 'heading', level: headingLevel(block.level) } : { type: 'paragraph' };
      const more: Partial<LineTag> = br ? { br } : {};
      if (index || !marker) return this.line(leaf, place, runs, more);
      const { text, ...checked } = marker;
      this.line(leaf, place, [{ text, marker: true }, ...runs], { marker: true, ...checked, ...more });
    });
  }

  private item(kind: ListKind, item: unknown, index: number, path: string, place: Place): void {
    if (kind === 'checkList') {
      const { checked, inline } = fieldsOf(item);
      const marker = { text: markerFor(kind, index, checked === true), checked: checked === true };
      this.textLines({ inline }, place, marker);
      return;
    }
    const marker = { text: markerFor(kind, index, false) };
    const blocks = listOr(item);
    const opensWithText = blocks[0]?.type === 'paragraph' || blocks[0]?.type === 'heading';
    if (opensWithText) this.textLines(blocks[0], place, marker);
    else this.line({ type: 'none' }, place, [{ text: marker.text, marker: true }], { marker: true });
    blocks.forEach((block, k) => {
      if (k || !opensWithText) this.block(block, `${path}.${k}`, place);
    });
  }

  block(block: unknown, path: string, place: Place): void {
    const fields = fieldsOf(block);
    const { type } = fields;
    if (type === 'paragraph' || type === 'heading') this.textLines(fields, place);
    else if (LIST_KINDS.includes(type)) {
      const inList = { ...place, lists: [...(place.lists ?? []), { kind: type, id: path }] };
      listOr(fields.items).forEach((item, j) => this.item(type, item, j, `${path}.${j}`, inList));
    } else if (type === 'blockquote') {
      const inQuote = place.quote === undefined && !place.lists ? { quote: path } : place;
      listOr(fields.content).forEach((child, k) => this.block(child, `${path}.${k}`, inQuote));
    } else if (type === 'codeBlock') {
      const text = typeof fields.text === 'string' ? fields.text : '';
      for (const piece of text.split('\n')) {
        this.line({ type, id: path }, place, piece ? [{ text: piece, marks: [] }] : []);
      }
    } else if (type === 'image') {
      const attachment = { type, attachmentId: fields.attachmentId } as const;
      this.line({ type }, place, [{ text: ATTACHMENT_CHAR, attachment }]);
    } else if (type === 'fileChip') {
      const { attachmentId, fileName, fileSize, fileMime } = fields;
      const attachment = { type, attachmentId, fileName, fileSize, fileMime } as const;
      this.line({ type }, place, [{ text: ATTACHMENT_CHAR, attachment }]);
    } else {
      const text = plainTextOf(block);
      if (text) this.textLines({ inline: [{ text, marks: [] }] }, place);
    }
  }
}

export function linesOf(doc: unknown): { text: string; lines: NoteLine[] } {
  const writer = new LineWriter();
  listOr(doc).forEach((block, index) => writer.block(block, String(index), {}));
  const { lines } = writer;
  if (!lines.length) lines.push({ text: '', tag: { leaf: { type: 'paragraph' } }, runs: [] });
  const { text, tag } = lines.at(-1)!;
  const isPlainEnd = tag.leaf.type === 'paragraph' && !tag.lists;
  if (tag.leaf.type === 'codeBlock' || tag.quote !== undefined || (!text && !isPlainEnd)) tag.trailing = true;
  return { text: lines.map((line) => line.text).join('\n') + (tag.trailing ? '\n' : ''), lines };
}

interface ReadLine {
  leaf: { type: string; level?: unknown; id?: unknown };
  quote: string | number | undefined;
  lists: Array<{ kind: ListKind; id: unknown }>;
  marker: boolean;
  checked: boolean;
  br: Mark[] | undefined;
  runs: LineRun[];
}

/** Lines may come from outside the app, so values of the wrong type count as missing. */
function readLine({ tag, runs }: Record<string, any>): ReadLine {
  const { leaf, quote, lists, marker, checked, br } = fieldsOf(tag);
  return {
    leaf: isRecord(leaf) && typeof leaf.type === 'string' ? (leaf as ReadLine['leaf']) : { type: 'paragraph' },
    quote: typeof quote === 'string' || typeof quote === 'number' ? quote : undefined,
    lists: listOr(lists)
      .filter(isRecord)
      .map(({ kind, id }: Record<string, any>) => ({ kind: LIST_KINDS.includes(kind) ? kind : 'bulletList', id })),
    marker: marker === true,
    checked: checked === true,
    br: Array.isArray(br) ? br : undefined,
    runs: listOr(runs).filter(hasText) as LineRun[],
  };
}

const attachmentIn = (run: LineRun) => ('attachment' in run && isRecord(run.attachment) ? run.attachment : null);
const isMarker = (run: LineRun) => 'marker' in run && run.marker === true;
const holdsAttachment = (line: ReadLine) => line.runs.some(attachmentIn);
const textRuns = (line: ReadLine): InlineRun[] =>
  line.runs
    .filter((run) => !isMarker(run) && !attachmentIn(run))
    .map((run) => ({ text: run.text, marks: listOr((run as InlineRun).marks) }));

/** The blocks of a line that is more than plain text: its pictures and files, and any text around them. */
function salvage(line: ReadLine): NoteBlock[] {
  const blocks: NoteBlock[] = [];
  let loose: LineRun[] = [];
  const flush = () => {
    const inline = normalizeInline(textRuns({ ...line, runs: loose }));
    if (inline.length) blocks.push({ type: 'paragraph', inline });
    loose = [];
  };
  for (const run of line.runs) {
    const attachment = attachmentIn(run);
    if (!attachment) {
      loose.push(run);
      continue;
    }
    flush();
    const { type, attachmentId, fileName, fileSize, fileMime } = attachment as unknown as FileChipBlock;
    if ((type as string) === 'image') blocks.push({ type: 'image', attachmentId });
    else blocks.push({ type: 'fileChip', attachmentId, fileName, fileSize, fileMime });
  }
  flush();
  return blocks;
}

/** The lines from `start` on that belong together: the first one, and those after it while `follows` is true. */
function stretch(
  lines: ReadLine[],
  start: number,
  follows: (line: ReadLine, previous: ReadLine) => boolean,
): ReadLine[] {
  let end = start + 1;
  while (end < lines.length && follows(lines[end], lines[end - 1])) end++;
  return lines.slice(start, end);
}

function joinedRuns(lines: ReadLine[]): InlineRun[] {
  return normalizeInline(
    lines.flatMap((line, index) => [
      ...(index ? [{ text: '\n', marks: lines[index - 1].br ?? [] }] : []),
      ...textRuns(line),
    ]),
  );
}

function listFrom(lines: ReadLine[], depth: number): NoteBlock {
  const items: ReadLine[][] = [];
  for (const line of lines) {
    if (!items.length || (line.marker && line.lists.length === depth + 1)) items.push([line]);
    else items.at(-1)!.push(line);
  }
  const type = lines[0].lists[depth].kind;
  if (type !== 'checkList') return { type, items: items.map((item) => blocksFrom(item, depth + 1)) };
  return { type, items: items.map((item) => ({ checked: item[0].checked, inline: joinedRuns(item) })) };
}

function blocksFrom(lines: ReadLine[], depth: number): NoteBlock[] {
  const blocks: NoteBlock[] = [];
  let at = 0;
  while (at < lines.length) {
    const first = lines[at];
    const { type } = first.leaf;
    const goesOn = (line: ReadLine) => line.lists.length === depth && !line.marker && !holdsAttachment(line);
    let taken = [first];
    if (first.lists.length > depth) {
      const { id } = first.lists[depth];
      taken = stretch(lines, at, (line) => line.lists.length > depth && line.lists[depth].id === id);
      blocks.push(listFrom(taken, depth));
    } else if (holdsAttachment(first) || !['paragraph', 'heading', 'codeBlock'].includes(type)) {
      blocks.push(...salvage(first));
    } else if (type === 'codeBlock') {
      taken = stretch(lines, at, (line) => goesOn(line) && line.leaf.type === type && line.leaf.id === first.leaf.id);
      const texts = taken.map((line) =>
        textRuns(line)
          .map((run) => run.text)
          .join(''),
      );
      blocks.push({ type, text: texts.join('\n') });
    } else {
      taken = stretch(
        lines,
        at,
        (line, previous) => !!previous.br && goesOn(line) && ['paragraph', 'heading'].includes(line.leaf.type),
      );
      const inline = joinedRuns(taken);
      if (type === 'heading') blocks.push({ type, level: headingLevel(first.leaf.level), inline });
      else blocks.push({ type: 'paragraph', inline });
    }
    at += taken.length;
  }
  return blocks;
}

export function docOf(lines: unknown): NoteDoc {
  const read = listOr(lines).filter(isRecord).map(readLine);
  const blocks: NoteBlock[] = [];
  for (let at = 0; at < read.length; ) {
    const { quote } = read[at];
    const taken = stretch(read, at, (line) => line.quote === quote);
    const content = blocksFrom(taken, 0);
    if (quote === undefined) blocks.push(...content);
    else if (content.length) blocks.push({ type: 'blockquote', content });
    at += taken.length;
  }
  return blocks.length ? blocks : emptyDoc();
}

function roundTrip(doc: unknown): NoteDoc {
  return docOf(linesOf(doc).lines);
}

function sameDoc(a: unknown, b: unknown): boolean {
  return Array.isArray(a) && Array.isArray(b) && sameValue(canonicalDoc(a), canonicalDoc(b));
}

/** Whether converting the document to the editor's lines and back leaves it unchanged. */
export function modelHolds(doc: unknown): boolean {
  return sameDoc(roundTrip(doc), doc);
}
