import type { Mark as InlineMark, Node } from 'prosemirror-model';
import {
  emptyDoc,
  type InlineRun,
  isLinkMark,
  type Mark,
  type NoteBlock,
  normalizeInline,
} from '../../../src/notes/noteDoc';
import { plainTextOf } from '../../../src/notes/noteLines';
import { schema } from './schema';

// Converts the app's note documents to those of the editor (ProseMirror) and back.

const { nodes, marks: markTypes } = schema;

const toMarks = (marks: readonly Mark[]) =>
  marks.reduce<readonly InlineMark[]>((set, mark) => {
    if (isLinkMark(mark)) return markTypes.link.create({ href: mark.href }).addToSet(set);
    return markTypes[mark]?.create().addToSet(set) ?? set;
  }, []);

function toInline(runs: readonly InlineRun[] | undefined): Node[] {
  return normalizeInline(runs).flatMap(({ text, marks }) => {
    const set = toMarks(marks);
    return text
      .split('\n')
      .flatMap((piece, index) => [
        ...(index ? [nodes.lineBreak.create(null, null, set)] : []),
        ...(piece ? [schema.text(piece, set)] : []),
      ]);
  });
}

const toNodes = (blocks: readonly NoteBlock[]) => blocks.flatMap((block) => toNode(block) ?? []);
/** A list item without blocks gets an empty paragraph, or the caret would have no place in it. */
const orParagraph = (content: Node[]) => (content.length ? content : [nodes.paragraph.create()]);

/** Null for a block that would show nothing, such as an empty list. */
function toNode(block: NoteBlock): Node | null {
  switch (block?.type) {
    case 'paragraph':
      return nodes.paragraph.create(null, toInline(block.inline));
    case 'heading':
      return nodes.heading.create({ level: block.level }, toInline(block.inline));
    case 'codeBlock':
      return nodes.codeBlock.create(null, block.text ? schema.text(block.text) : null);
    case 'checkList': {
      const items = (block.items ?? []).map(({ checked, inline }) =>
        nodes.checkItem.create({ checked: !!checked }, toInline(inline)),
      );
      return items.length ? nodes.checkList.create(null, items) : null;
    }
    case 'bulletList':
    case 'orderedList': {
      const items = (block.items ?? []).map((item) => nodes.listItem.create(null, orParagraph(toNodes(item))));
      return items.length ? nodes[block.type].create(null, items) : null;
    }
    case 'blockquote': {
      const content = toNodes(block.content ?? []);
      return content.length ? nodes.blockquote.create(null, content) : null;
    }
    case 'image':
      return nodes.image.create({ attachmentId: block.attachmentId });
    case 'fileChip': {
      const { type: _, ...facts } = block;
      return nodes.fileChip.create(facts);
    }
    default: {
      const text = plainTextOf(block);
      return text ? nodes.paragraph.create(null, toInline([{ text, marks: [] }])) : null;
    }
  }
}

/** Accepts any list of blocks. Those that the schema does not allow are converted as far as possible. */
export function nodeOfBlocks(blocks: readonly NoteBlock[]): Node {
  const content = toNodes(blocks);
  return nodes.doc.create(null, content.length ? content : toNodes(emptyDoc()));
}

const markOf = ({ type, attrs }: InlineMark): Mark =>
  type === markTypes.link ? { type: 'link', href: attrs.href } : (type.name as Mark);

function inlineOf(node: Node): InlineRun[] {
  return normalizeInline(
    node.children.map((child) => ({ text: child.isText ? child.text! : '\n', marks: child.marks.map(markOf) })),
  );
}

function blockOf(node: Node): NoteBlock {
  const { attrs, children } = node;
  switch (node.type) {
    case nodes.heading:
      return { type: 'heading', level: attrs.level, inline: inlineOf(node) };
    case nodes.codeBlock:
      return { type: 'codeBlock', text: node.textContent };
    case nodes.checkList:
      return {
        type: 'checkList',
        items: children.map((item) => ({ checked: item.attrs.checked, inline: inlineOf(item) })),
      };
    case nodes.bulletList:
    case nodes.orderedList:
      return {
        type: node.type === nodes.orderedList ? 'orderedList' : 'bulletList',
        items: children.map((item) => item.children.map(blockOf)),
      };
    case nodes.blockquote:
      return { type: 'blockquote', content: children.map(blockOf) };
    case nodes.image:
      return { type: 'image', attachmentId: attrs.attachmentId };
    case nodes.fileChip: {
      const { attachmentId, fileName, fileSize, fileMime } = attrs;
      return { type: 'fileChip', attachmentId, fileName, fileSize, fileMime };
    }
    default:
      return { type: 'paragraph', inline: inlineOf(node) };
  }
}

/** The caret's position as the app counts it: the letters, line ends and files before `position`. */
export function caretAt(doc: Node, position: number): number {
  let count = 0;
  doc.nodesBetween(0, position, (node, start) => {
    if (node.isAtom) count++;
    else if (node.isTextblock) count += Math.min(node.nodeSize, position - start) - 1;
    return !node.isTextblock;
  });
  return count;
}

/** The JSON of blocks, memoized: nodes are immutable, so a key press only serializes the block being edited. */
const written = new WeakMap<Node, string>();

export function blocksJsonOf(doc: Node): string {
  const blocks = doc.children.map((node) => {
    const json = written.get(node) ?? JSON.stringify(blockOf(node));
    written.set(node, json);
    return json;
  });
  return `[${blocks.join(',')}]`;
}
