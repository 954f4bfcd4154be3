import { buildTree, decodeCharacters, type HtmlElement, type HtmlNode, isElement } from './htmlTokens';
import {
  emptyDoc,
  type FileChipBlock,
  type InlineRun,
  isLinkMark,
  type Mark,
  type NoteBlock,
  type NoteDoc,
  normalizeBlock,
  normalizeDoc,
  normalizeInline,
  SIMPLE_MARK_ORDER,
  type SimpleMark,
} from './noteDoc';

// A note's body as HTML, for clients that do not know the collaborative document. The writer uses a small fixed set of
// elements; the reader accepts what any rich-text editor produces, and plain text.

const escapeText = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
const escapeAttribute = (value: unknown) => escapeText(String(value ?? '')).replaceAll('"', '&quot;');

const ELEMENT_OF_MARK: Record<SimpleMark, string> = {
  bold: 'strong',
  italic: 'em',
  underline: 'u',
  strike: 's',
  code: 'code',
  highlight: 'mark',
};

function runHtml({ text, marks }: InlineRun): string {
  let html = escapeText(text);
  const link = marks.find(isLinkMark);
  if (link) html = `<a href="${escapeAttribute(link.href)}">${html}</a>`;
  for (const mark of SIMPLE_MARK_ORDER.toReversed()) {
    if (marks.includes(mark)) html = `<${ELEMENT_OF_MARK[mark]}>${html}</${ELEMENT_OF_MARK[mark]}>`;
  }
  return html;
}

const runsHtml = (runs: InlineRun[]) => runs.map(runHtml).join('');
const blocksHtml = (blocks: NoteBlock[]) => blocks.map(blockHtml).join('');

function checkItemHtml(checked: boolean, runs: InlineRun[]): string {
  const box = `<label><input type="checkbox"${checked ? ' checked' : ''}></label>`;
  return `<li data-type="taskItem" data-checked="${!!checked}">${box}<div><p>${runsHtml(runs)}</p></div></li>`;
}

function fileChipHtml({ attachmentId, fileName, fileSize, fileMime }: FileChipBlock): string {
  const facts = [
    `data-attachment-id="${escapeAttribute(attachmentId)}" href=""`,
    `data-file-name="${escapeAttribute(fileName)}"`,
    `data-file-size="${escapeAttribute(fileSize)}"`,
    `data-file-mime="${escapeAttribute(fileMime)}"`,
  ];
  return `<a class="note-file-chip" data-file ${facts.join(' ')}>${escapeText(String(fileName ?? ''))}</a>`;
}

/** Takes a normalized block. Null stands for a block of an unknown type, which gives no HTML. */
function blockHtml(block: NoteBlock | null): string {
  switch (block?.type) {
    case 'paragraph':
      return `<p>${runsHtml(block.inline)}</p>`;
    case 'heading': {
      const name = `h${Number(block.level)}`;
      return `<${name}>${runsHtml(block.inline)}</${name}>`;
    }
    case 'bulletList':
    case 'orderedList': {
      const name = block.type === 'orderedList' ? 'ol' : 'ul';
      return `<${name}>${block.items.map((item) => `<li>${blocksHtml(item)}</li>`).join('')}</${name}>`;
    }
    case 'checkList': {
      const items = block.items.map((item) => checkItemHtml(item.checked, item.inline));
      return `<ul data-type="taskList">${items.join('')}</ul>`;
    }
    case 'blockquote':
      return `<blockquote>${blocksHtml(block.content)}</blockquote>`;
    case 'codeBlock':
      return `<pre><code>${escapeText(String(block.text ?? ''))}</code></pre>`;
    case 'image':
      return `<img data-attachment-id="${escapeAttribute(block.attachmentId)}" src="">`;
    case 'fileChip':
      return fileChipHtml(block);
    default:
      return '';
  }
}

/** Memoizes each block's HTML: a long note is converted at every keystroke, and most of its blocks stay the same. */
const written = new WeakMap<NoteBlock, string>();

export function toHtml(doc: readonly NoteBlock[]): string {
  return doc
    .map((block) => {
      if (!block) return '';
      const html = written.get(block) ?? blockHtml(normalizeBlock(block));
      written.set(block, html);
      return html;
    })
    .join('');
}

const MARK_OF_ELEMENT = new Map<string, SimpleMark>([
  ['strong', 'bold'],
  ['b', 'bold'],
  ['em', 'italic'],
  ['i', 'italic'],
  ['u', 'underline'],
  ['s', 'strike'],
  ['strike', 'strike'],
  ['del', 'strike'],
  ['code', 'code'],
  ['mark', 'highlight'],
]);
const HEADINGS = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'];
const BLOCKS_OF_AN_ITEM = new Set(['p', ...HEADINGS, 'blockquote', 'pre', 'ul', 'ol', 'img']);
const WRAPPERS = ['div', 'section', 'article'];
const BLOCK_ELEMENTS = new Set([...BLOCKS_OF_AN_ITEM, ...WRAPPERS]);

const isFileChip = ({ name, attributes }: HtmlElement) =>
  name === 'a' && (attributes.has('data-file') || !!attributes.get('class')?.split(/\s+/).includes('note-file-chip'));

function marksWithin({ name, attributes }: HtmlElement, marks: Mark[]): Mark[] {
  const href = name === 'a' ? attributes.get('href') : undefined;
  if (href) return [...marks, { type: 'link', href }];
  const mark = MARK_OF_ELEMENT.get(name);
  return mark && !marks.includes(mark) ? [...marks, mark] : marks;
}

function gatherRuns(nodes: HtmlNode[], marks: Mark[], runs: InlineRun[]): void {
  for (const node of nodes) {
    if (!isElement(node)) runs.push({ text: node, marks });
    else if (node.name === 'br') runs.push({ text: '\n', marks });
    else gatherRuns(node.children, marksWithin(node, marks), runs);
  }
}

function collectInline(nodes: HtmlNode[]): InlineRun[] {
  const runs: InlineRun[] = [];
  gatherRuns(nodes, [], runs);
  const inline = normalizeInline(runs);
  // Rich-text editors write an empty line as a lone <br>.
  const isOnlyBreaks = inline.length === 1 && !inline[0].marks.length && /^\n+$/.test(inline[0].text);
  return isOnlyBreaks ? [] : inline;
}

function plainText(nodes: HtmlNode[]): string {
  return nodes.map((node) => (!isElement(node) ? node : node.name === 'br' ? '\n' : plainText(node.children))).join('');
}

/** Inline content between two blocks becomes a paragraph of its own. */
function gatherBlocks(
  nodes: HtmlNode[],
  isBlock: (element: HtmlElement) => boolean,
  joinsLoose: (text: string, isFirst: boolean) => boolean,
): NoteBlock[] {
  const blocks: NoteBlock[] = [];
  let loose: HtmlNode[] = [];
  const flush = () => {
    const inline = collectInline(loose);
    if (inline.length) blocks.push({ type: 'paragraph', inline });
    loose = [];
  };
  for (const node of nodes) {
    if (!isElement(node)) {
      if (joinsLoose(node, !loose.length)) loose.push(node);
    } else if (isBlock(node)) {
      flush();
      for (const block of parseBlockElement(node)) blocks.push(block);
    } else loose.push(node);
  }
  flush();
  return blocks;
}

const isBlockOrChip = (element: HtmlElement) => BLOCK_ELEMENTS.has(element.name) || isFileChip(element);

const parseBlocks = (nodes: HtmlNode[]) =>
  gatherBlocks(nodes, isBlockOrChip, (text, isFirst) => !isFirst || !!text.trim());

function parseListItemBlocks({ children }: HtmlElement): NoteBlock[] {
  const blocks = gatherBlocks(
    children,
    (element) => BLOCKS_OF_AN_ITEM.has(element.name) || isFileChip(element),
    () => true,
  );
  return blocks.length ? blocks : emptyDoc();
}

function parseCheckItem({ attributes, children }: HtmlElement) {
  const elements = children.filter(isElement);
  const box = elements.find(({ name }) => name === 'div');
  const content = box?.children ?? children.filter((node) => !isElement(node) || node.name !== 'label');
  return { checked: attributes.get('data-checked')?.toLowerCase() === 'true', inline: collectInline(content) };
}

const itemsOf = ({ children }: HtmlElement) => children.filter(isElement).filter(({ name }) => name === 'li');

const parseTaskList = (list: HtmlElement): NoteBlock => ({
  type: 'checkList',
  items: itemsOf(list).map(parseCheckItem),
});

const parseList = (list: HtmlElement): NoteBlock => ({
  type: list.name === 'ol' ? 'orderedList' : 'bulletList',
  items: itemsOf(list).map(parseListItemBlocks),
});

function parseFileChip({ attributes, children }: HtmlElement): NoteBlock[] {
  const attachmentId = attributes.get('data-attachment-id');
  if (!attachmentId) return [];
  const size = Number.parseInt(attributes.get('data-file-size') ?? '', 10);
  return [
    {
      type: 'fileChip',
      attachmentId,
      fileName: attributes.get('data-file-name') || plainText(children).trim(),
      fileSize: Number.isFinite(size) ? size : 0,
      fileMime: attributes.get('data-file-mime') ?? '',
    },
  ];
}

function parseBlockElement(element: HtmlElement): NoteBlock[] {
  const { name, attributes, children } = element;
  if (isFileChip(element)) return parseFileChip(element);
  if (name === 'p') return [{ type: 'paragraph', inline: collectInline(children) }];
  if (HEADINGS.includes(name)) return [{ type: 'heading', level: Number(name[1]), inline: collectInline(children) }];
  if (name === 'blockquote') return [{ type: 'blockquote', content: parseBlocks(children) }];
  if (name === 'ul' || name === 'ol') {
    const isTaskList = name === 'ul' && attributes.get('data-type')?.toLowerCase() === 'tasklist';
    return [isTaskList ? parseTaskList(element) : parseList(element)];
  }
  if (name === 'pre') {
    const code = children.filter(isElement).find((child) => child.name === 'code');
    return [{ type: 'codeBlock', text: plainText((code ?? element).children) }];
  }
  if (name === 'img') {
    const attachmentId = attributes.get('data-attachment-id');
    return attachmentId ? [{ type: 'image', attachmentId }] : [];
  }
  if (children.filter(isElement).some(isBlockOrChip)) return parseBlocks(children);
  const inline = collectInline(children);
  return inline.length ? [{ type: 'paragraph', inline }] : [];
}

function holdsMarkup(text: string): boolean {
  const tag = text.search(/<\/?[a-z!]/i);
  return tag >= 0 && text.includes('>', tag);
}

function fromPlainText(text: string): NoteDoc {
  const lines = decodeCharacters(text.replace(/\r\n?/g, '\n')).replace(/\r\n?/g, '\n').split('\n');
  return lines.map((line) => ({ type: 'paragraph', inline: line ? [{ text: line, marks: [] }] : [] }));
}

/** Accepts any text and never fails; the document has at least one block. */
export function fromHtml(html: string | null | undefined): NoteDoc {
  if (!html?.trim()) return emptyDoc();
  if (!holdsMarkup(html.trim())) return fromPlainText(html);
  const blocks = parseBlocks(buildTree(html).children);
  return blocks.length ? normalizeDoc(blocks) : emptyDoc();
}

/** @offered The HTML as this app would have written it. */
export function canonicalHtml(html: string | null | undefined): string {
  return toHtml(fromHtml(html));
}
