import { isRecord } from '../lib/keyed';
import { isEmptyContainer } from './canonicalDoc';
import { isLinkMark, SIMPLE_MARK_ORDER, type SimpleMark } from './noteDoc';

/** What `noteLines` cannot represent. */
const UNSUPPORTED_SHAPES = [
  'notADoc',
  'malformed',
  'unknownBlock',
  'unknownMark',
  'headingLevel',
  'quoteInItem',
  'quoteInQuote',
] as const;
type UnsupportedShape = (typeof UNSUPPORTED_SHAPES)[number];

interface Place {
  inItem?: boolean;
  inQuote?: boolean;
}

const isKnownMark = (mark: unknown) => SIMPLE_MARK_ORDER.includes(mark as SimpleMark) || isLinkMark(mark);

/** @offered The unsupported shapes in a document, each once, in the order of `UNSUPPORTED_SHAPES`. */
export function unsupportedShapes(doc: unknown): UnsupportedShape[] {
  if (!Array.isArray(doc)) return ['notADoc'];
  const found = new Set<UnsupportedShape>();

  const checkRuns = (runs: unknown) => {
    if (!Array.isArray(runs)) return found.add('malformed');
    for (const run of runs) {
      const marks = isRecord(run) ? (run.marks ?? []) : null;
      if (!isRecord(run) || typeof run.text !== 'string' || !Array.isArray(marks)) found.add('malformed');
      else if (run.text && !marks.every(isKnownMark)) found.add('unknownMark');
    }
  };
  const checkItems = (items: unknown, isItem: (item: unknown) => boolean, check: (item: any) => void) => {
    if (!Array.isArray(items)) return found.add('malformed');
    for (const item of items) {
      if (isItem(item)) check(item);
      else found.add('malformed');
    }
  };
  const check = (block: unknown, place: Place) => {
    if (!isRecord(block)) return found.add('malformed');
    if (isEmptyContainer(block)) return;
    switch (block.type) {
      case 'heading':
        if (!Number.isInteger(block.level) || Number(block.level) < 1 || Number(block.level) > 6) {
          found.add('headingLevel');
        }
        return checkRuns(block.inline);
      case 'paragraph':
        return checkRuns(block.inline);
      case 'bulletList':
      case 'orderedList':
        return checkItems(block.items, Array.isArray, (item: unknown[]) => {
          for (const child of item) check(child, { ...place, inItem: true });
        });
      case 'checkList':
        return checkItems(block.items, isRecord, (item) => checkRuns(item.inline));
      case 'blockquote':
        if (place.inItem) found.add('quoteInItem');
        else if (place.inQuote) found.add('quoteInQuote');
        if (!Array.isArray(block.content)) return found.add('malformed');
        for (const child of block.content) check(child, { ...place, inQuote: true });
        return;
      case 'codeBlock':
        if (typeof block.text !== 'string') found.add('malformed');
        return;
      case 'image':
      case 'fileChip':
        return;
      default:
        found.add('unknownBlock');
    }
  };
  for (const block of doc) check(block, {});
  return UNSUPPORTED_SHAPES.filter((shape) => found.has(shape));
}
