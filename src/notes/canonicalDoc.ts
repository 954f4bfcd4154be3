import { isRecord } from '../lib/keyed';
import { emptyDoc, isLinkMark, SIMPLE_MARK_ORDER, type SimpleMark } from './noteDoc';

// Documents that look and read alike have the same canonical form, however they are structured in detail. The functions
// accept values of any type, since documents also come from other clients.

/** Marks an empty list or quote, which the canonical form leaves out. */
const DROPPED = Symbol('dropped');

const hasText = (value: unknown): value is { text: string; marks: unknown } =>
  isRecord(value) && typeof value.text === 'string';

function canonicalMarks(marks: unknown): unknown {
  if (marks === undefined || marks === null) return [];
  if (!Array.isArray(marks)) return marks;
  const texts = marks.filter((mark) => typeof mark === 'string');
  const simple = SIMPLE_MARK_ORDER.filter((mark) => texts.includes(mark));
  const unknownTexts = [...new Set(texts)].filter((mark) => !SIMPLE_MARK_ORDER.includes(mark as SimpleMark)).sort();
  const others = marks.filter((mark) => typeof mark !== 'string' && !isLinkMark(mark));
  const link = marks.findLast((mark) => isLinkMark(mark) && mark.href);
  return [...simple, ...unknownTexts, ...others, ...(link ? [{ type: 'link', href: link.href }] : [])];
}

function canonicalInline(runs: unknown): unknown {
  if (!Array.isArray(runs)) return runs;
  const kept: unknown[] = [];
  let lastMarks = '';
  for (const run of runs) {
    if (!hasText(run)) {
      kept.push(run);
      continue;
    }
    if (!run.text) continue;
    const marks = canonicalMarks(run.marks);
    const key = JSON.stringify(marks);
    const last = kept.at(-1);
    if (hasText(last) && key === lastMarks) last.text += run.text;
    else kept.push({ text: run.text, marks });
    lastMarks = key;
  }
  return kept;
}

const canonicalBlocks = (blocks: unknown[]) => blocks.map(canonicalBlock).filter((block) => block !== DROPPED);

function canonicalBlock(block: unknown): unknown {
  if (!isRecord(block)) return block;
  const { type, inline, items, content } = block;
  switch (type) {
    case 'paragraph':
      return { type, inline: canonicalInline(inline) };
    case 'heading':
      return { type, level: block.level, inline: canonicalInline(inline) };
    case 'bulletList':
    case 'orderedList':
      if (!Array.isArray(items)) return block;
      return items.length
        ? { type, items: items.map((item) => (Array.isArray(item) ? canonicalBlocks(item) : item)) }
        : DROPPED;
    case 'checkList':
      if (!Array.isArray(items)) return block;
      if (!items.length) return DROPPED;
      return {
        type,
        items: items.map((item) =>
          isRecord(item) ? { checked: !!item.checked, inline: canonicalInline(item.inline) } : item,
        ),
      };
    case 'blockquote': {
      if (!Array.isArray(content)) return block;
      const kept = canonicalBlocks(content);
      return kept.length ? { type, content: kept } : DROPPED;
    }
    case 'codeBlock':
      return { type, text: block.text };
    case 'image':
      return { type, attachmentId: block.attachmentId };
    case 'fileChip': {
      const { attachmentId, fileName, fileSize, fileMime } = block;
      return { type, attachmentId, fileName, fileSize, fileMime };
    }
    default:
      return block;
  }
}

/** Whether the block is a list without items, or a quote that contains nothing but such blocks. */
export function isEmptyContainer(block: unknown): boolean {
  return canonicalBlock(block) === DROPPED;
}

/** Undefined when `doc` is not an array. */
export function canonicalDoc(doc: unknown): unknown[] | undefined {
  if (!Array.isArray(doc)) return undefined;
  const blocks = canonicalBlocks(doc);
  return blocks.length ? blocks : emptyDoc();
}
