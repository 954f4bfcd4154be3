import { canonicalDoc, isEmptyContainer } from './canonicalDoc';
import type { InlineRun, NoteBlock } from './noteDoc';
import { LIST_KINDS, type ListKind } from './noteLines';

/** What version 1 of the native editor changes in a body merely by opening and saving it. */
const OLD_MAPPER_CASES = [
  'heading',
  'highlight',
  'quote',
  'itemFirstBlock',
  'itemCode',
  'itemOpensWithList',
  'itemEmptyParagraph',
  'adjacentLists',
  'lineBreak',
  'emptyContainer',
  'fallbackGlyphMark',
] as const;
export type OldMapperCase = (typeof OLD_MAPPER_CASES)[number];

/** Code points that the app's typeface has. The old editor loses bold and italic on all others. */
const GLYPHS = [
  [0x9, 0xa],
  [0xd, 0xd],
  [0x20, 0x7e],
  [0xa0, 0xac],
  [0xae, 0x148],
  [0x14a, 0x17f],
  [0x391, 0x3a1],
  [0x3a3, 0x3c9],
  [0x400, 0x45f],
  [0x2010, 0x2027],
  [0x2030, 0x203a],
  [0x20ac, 0x20ac],
];
const isDrawn = (character: string) =>
  GLYPHS.some(([first, last]) => character.codePointAt(0)! >= first && character.codePointAt(0)! <= last);

const isList = (block: NoteBlock | undefined) => LIST_KINDS.includes(block?.type as ListKind);

/** What the old editor would change in the document, in the order of `OLD_MAPPER_CASES`. */
export function oldMapperLoses(doc: unknown): OldMapperCase[] {
  if (!Array.isArray(doc)) return [];
  const found = new Set<OldMapperCase>();
  if (doc.length > 1 && doc.some(isEmptyContainer)) found.add('emptyContainer');

  const checkRuns = (runs: unknown) => {
    for (const { text, marks } of Array.isArray(runs) ? (runs as InlineRun[]) : []) {
      if (typeof text !== 'string') continue;
      const has = (mark: 'bold' | 'italic' | 'highlight') => Array.isArray(marks) && marks.includes(mark);
      if (has('highlight')) found.add('highlight');
      if ((has('bold') || has('italic')) && ![...text].every(isDrawn)) found.add('fallbackGlyphMark');
      if (text.includes('\n')) found.add('lineBreak');
    }
  };
  const checkItem = (item: NoteBlock[]) => {
    if (isList(item[0])) found.add('itemOpensWithList');
    else if (item[0]?.type !== 'paragraph') found.add('itemFirstBlock');
    item.forEach((block, index) => {
      if (block?.type === 'codeBlock') found.add('itemCode');
      if (index && block?.type === 'paragraph' && !block.inline?.length) found.add('itemEmptyParagraph');
    });
    walk(item);
  };
  const walk = (blocks: NoteBlock[]) => {
    blocks.forEach((block, index) => {
      if (isList(block) && blocks[index + 1]?.type === block.type) found.add('adjacentLists');
      if (block?.type === 'heading') found.add('heading');
      if (block?.type === 'heading' || block?.type === 'paragraph') checkRuns(block.inline);
      else if (block?.type === 'blockquote') {
        found.add('quote');
        if (Array.isArray(block.content)) walk(block.content);
      } else if (block?.type === 'checkList') {
        if (Array.isArray(block.items)) for (const item of block.items) checkRuns(item?.inline);
      } else if (block?.type === 'bulletList' || block?.type === 'orderedList') {
        if (Array.isArray(block.items)) for (const item of block.items) if (Array.isArray(item)) checkItem(item);
      }
    });
  };
  walk(canonicalDoc(doc) as NoteBlock[]);
  return OLD_MAPPER_CASES.filter((loss) => found.has(loss));
}
