import * as Y from 'yjs';
import { NOTE_LINES_CONTRACT } from './editorContract';
import { bodyOf } from './noteCrdt';
import { SIMPLE_MARK_ORDER } from './noteDoc';
import { modelHolds } from './noteLines';
import { oldMapperLoses } from './oldMapper';

// A body that this build would change merely by opening and saving it is shown read-only.

/** What a newer client may have put into the collaborative document. */
const Y_UNKNOWN_SHAPES = ['yUnknownBlock', 'yUnknownField', 'yUnknownMark', 'yEmbed', 'yMalformed'] as const;
export type YUnknownShape = (typeof Y_UNKNOWN_SHAPES)[number];

const FIELDS = new Map([
  ['paragraph', ['type', 'inline']],
  ['heading', ['type', 'level', 'inline']],
  ['bulletList', ['type', 'items']],
  ['orderedList', ['type', 'items']],
  ['checkList', ['type', 'items']],
  ['blockquote', ['type', 'content']],
  ['codeBlock', ['type', 'text']],
  ['image', ['type', 'attachmentId']],
  ['fileChip', ['type', 'attachmentId', 'fileName', 'fileSize', 'fileMime']],
]);
/** Fields with plain values, and their types. The text of a code block may also be a `Y.Text`. */
const PLAIN_FIELDS = new Map([
  ['level', 'number'],
  ['text', 'string'],
  ['attachmentId', 'string'],
  ['fileName', 'string'],
  ['fileSize', 'number'],
  ['fileMime', 'string'],
]);
const CHECK_ITEM_FIELDS = ['checked', 'inline'];
const ATTRIBUTES: string[] = [...SIMPLE_MARK_ORDER, 'link'];

/** Deepest nesting of blocks that can be edited. No real note is as deep, and `noteLines` and browsers fail on more. */
const DEEPEST_EDITABLE = 40;

/** What this build does not understand in the document, each shape once, in the order of `Y_UNKNOWN_SHAPES`. */
export function yDocUnknownShapes(ydoc: Y.Doc | null | undefined): YUnknownShape[] {
  if (typeof ydoc?.getArray !== 'function') return [];
  const found = new Set<YUnknownShape>();

  const checkFields = (map: Y.Map<unknown>, known: string[]) => {
    if ([...map.keys()].some((key) => !known.includes(key))) found.add('yUnknownField');
  };
  const checkText = (text: unknown) => {
    if (text === undefined || text === null) return;
    if (!(text instanceof Y.Text)) return found.add('yMalformed');
    for (const { insert, attributes } of text.toDelta()) {
      if (typeof insert !== 'string') found.add('yEmbed');
      if (Object.keys(attributes ?? {}).some((name) => !ATTRIBUTES.includes(name))) found.add('yUnknownMark');
    }
  };
  const checkItems = (items: unknown, check: (item: unknown) => void) => {
    if (items === undefined || items === null) return;
    if (items instanceof Y.Array) for (const item of items.toArray()) check(item);
    else found.add('yMalformed');
  };
  const checkCheckItem = (item: unknown) => {
    if (!(item instanceof Y.Map)) return found.add('yMalformed');
    checkFields(item, CHECK_ITEM_FIELDS);
    checkText(item.get('inline'));
  };
  const checkBlock = (block: unknown, depth: number) => {
    const known = block instanceof Y.Map ? FIELDS.get(block.get('type') as string) : undefined;
    if (!known || !(block instanceof Y.Map)) return found.add('yUnknownBlock');
    checkFields(block, known);
    for (const [name, kind] of PLAIN_FIELDS) {
      const value = known.includes(name) ? (block.get(name) ?? null) : null;
      const isText = name === 'text' && value instanceof Y.Text;
      if (value !== null && typeof value !== kind && !isText) found.add('yMalformed');
    }
    if (depth > DEEPEST_EDITABLE) return found.add('yMalformed');
    const checkBlocks = (blocks: unknown) => checkItems(blocks, (child) => checkBlock(child, depth + 1));
    const type = block.get('type');
    if (type === 'paragraph' || type === 'heading') checkText(block.get('inline'));
    else if (type === 'checkList') checkItems(block.get('items'), checkCheckItem);
    else if (type === 'blockquote') checkBlocks(block.get('content'));
    else if (type === 'bulletList' || type === 'orderedList') {
      checkItems(block.get('items'), (item) => (item instanceof Y.Array ? checkBlocks(item) : found.add('yMalformed')));
    }
  };
  checkItems(bodyOf(ydoc), (block) => checkBlock(block, 0));
  return Y_UNKNOWN_SHAPES.filter((shape) => found.has(shape));
}

export function noteBodyEditable(
  doc: unknown,
  contract: unknown = NOTE_LINES_CONTRACT,
  ydoc: Y.Doc | null = null,
): boolean {
  const version = Number(contract);
  if (!(version >= 1)) return false;
  if (yDocUnknownShapes(ydoc).length || !modelHolds(doc)) return false;
  return version >= NOTE_LINES_CONTRACT || !oldMapperLoses(doc).length;
}
