// Reads markup of any origin into a tree, without the repairs that a browser's parser would make.

export interface HtmlElement {
  name: string;
  attributes: ReadonlyMap<string, string>;
  children: HtmlNode[];
}
export type HtmlNode = string | HtmlElement;

export const isElement = (node: HtmlNode): node is HtmlElement => typeof node !== 'string';

const CHARACTERS = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
  ['nbsp', '\u00a0'],
  ['copy', '©'],
  ['reg', '®'],
  ['trade', '™'],
  ['hellip', '…'],
  ['mdash', '—'],
  ['ndash', '–'],
  ['lsquo', '‘'],
  ['rsquo', '’'],
  ['ldquo', '“'],
  ['rdquo', '”'],
  ['bull', '•'],
]);
const CHARACTER_REFERENCE = /&(?:([a-z][a-z0-9]*)|#(x?)([0-9a-f]+));/gi;
const LAST_CODE_POINT = 0x10ffff;

/** Decodes each character reference (entity) once: "&amp;lt;" becomes "&lt;". */
export function decodeCharacters(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(CHARACTER_REFERENCE, (written, name?: string, x?: string, digits?: string) => {
    if (name) return CHARACTERS.get(name) ?? written;
    const code = Number.parseInt(digits!, x ? 16 : 10);
    const isHalfOfAPair = code >= 0xd800 && code <= 0xdfff;
    return code <= LAST_CODE_POINT && !isHalfOfAPair ? String.fromCodePoint(code) : written;
  });
}

const VOID_ELEMENTS = new Set('br img input hr meta link area base col embed param source track wbr'.split(' '));
const ATTRIBUTE = /([^\s=/>]+)(?:\s*=\s*("[^"]*"|'[^']*'|[^\s"'=<>`]+))?/g;

function attributesOf(text: string): Map<string, string> {
  const attributes = new Map<string, string>();
  for (const [, name, value = ''] of text.matchAll(ATTRIBUTE)) {
    const quoted = value.startsWith('"') || value.startsWith("'");
    attributes.set(name.toLowerCase(), decodeCharacters(quoted ? value.slice(1, -1) : value));
  }
  return attributes;
}

/** The index of the ">" that ends the tag at `start`, ignoring any in quotes; −1 when there is none. */
function tagEnd(html: string, start: number): number {
  let quote = '';
  for (let at = start + 1; at < html.length; at++) {
    const character = html[at];
    if (quote) {
      if (character === quote) quote = '';
    } else if (character === '"' || character === "'") quote = character;
    else if (character === '>') return at;
  }
  return -1;
}

/** Deeper elements are dropped and their content kept: no real note has them, and recursive readers would overflow. */
const DEEPEST_ELEMENT = 120;

class TreeBuilder {
  readonly root: HtmlElement = { name: '', attributes: new Map(), children: [] };
  private readonly open: Array<{ name: string; element: HtmlElement }> = [{ name: '', element: this.root }];
  /** The number of open elements by name, so that a stray end tag is recognised without searching them all. */
  private readonly openNames = new Map<string, number>();

  text(text: string): void {
    if (text) this.open.at(-1)!.element.children.push(text);
  }

  startTag(name: string, attributes: Map<string, string>, closesItself: boolean): void {
    const parent = this.open.at(-1)!.element;
    const tooDeep = this.open.length > DEEPEST_ELEMENT;
    const element = tooDeep && !closesItself ? parent : { name, attributes, children: [] };
    if (element !== parent) parent.children.push(element);
    if (closesItself) return;
    this.open.push({ name, element });
    this.openNames.set(name, (this.openNames.get(name) ?? 0) + 1);
  }

  endTag(name: string): void {
    if (!this.openNames.get(name)) return;
    let closed: string;
    do {
      closed = this.open.pop()!.name;
      this.openNames.set(closed, this.openNames.get(closed)! - 1);
    } while (closed !== name);
  }
}

const nameIn = (text: string, end: RegExp) => text.split(end, 1)[0].toLowerCase();

/** Never fails: invalid markup becomes text or is dropped. */
export function buildTree(html: string): HtmlElement {
  const tree = new TreeBuilder();
  let at = 0;
  while (at < html.length) {
    const start = html.indexOf('<', at);
    if (start < 0) break;
    tree.text(decodeCharacters(html.slice(at, start)));
    if (html.startsWith('<!--', start) || html[start + 1] === '!' || html[start + 1] === '?') {
      const close = html.startsWith('<!--', start) ? '-->' : '>';
      const end = html.indexOf(close, start + (close === '>' ? 1 : 4));
      if (end < 0) return tree.root;
      at = end + close.length;
      continue;
    }
    const end = tagEnd(html, start);
    if (end < 0) {
      at = start;
      break;
    }
    at = end + 1;
    let tag = html.slice(start + 1, end).trim();
    if (tag.startsWith('/')) {
      tree.endTag(nameIn(tag.slice(1).trim(), /[\s/]/));
      continue;
    }
    const slashed = tag.endsWith('/');
    if (slashed) tag = tag.slice(0, -1).trim();
    const name = nameIn(tag, /\s/);
    if (name) tree.startTag(name, attributesOf(tag.slice(name.length)), slashed || VOID_ELEMENTS.has(name));
  }
  tree.text(decodeCharacters(html.slice(at)));
  return tree.root;
}
