import { expect, test } from 'vitest';
import { RandomNotes } from '../../tests/randomNotes';
import { base64ToBytes, bytesToBase64 } from './base64';
import { docToYDoc, yDocToDoc } from './noteCrdt';
import {
  collectAttachmentIds,
  docsEqual,
  emptyDoc,
  imageAttachmentIdsOf,
  type NoteBlock,
  type NoteDoc,
  normalizeInline,
  normalizeMarks,
} from './noteDoc';
import { canonicalHtml, fromHtml, toHtml } from './noteHtml';
import { docOf, linesOf, modelHolds } from './noteLines';
import { unsupportedShapes } from './unsupportedShapes';

const DOCUMENTS = 600;

/** The document after a round trip through HTML, which may lose texts that consist only of line breaks. */
function asHtmlKeepsIt(doc: NoteDoc): NoteDoc {
  const onlyBreaks = (block: { inline: Array<{ text: string; marks: unknown[] }> }) =>
    block.inline.length === 1 && !block.inline[0].marks.length && /^\n+$/.test(block.inline[0].text);
  const kept = (block: NoteBlock): NoteBlock => {
    if (block.type === 'blockquote') return { ...block, content: block.content.map(kept) };
    if (block.type === 'checkList') {
      return { ...block, items: block.items.map((item) => (onlyBreaks(item) ? { ...item, inline: [] } : item)) };
    }
    if ('items' in block) return { ...block, items: block.items.map((item) => item.map(kept)) };
    return 'inline' in block && onlyBreaks(block) ? { ...block, inline: [] } : block;
  };
  return doc.map(kept);
}

test('every document comes back from its HTML, its collaborative form and its lines', () => {
  for (let seed = 0; seed < DOCUMENTS; seed++) {
    const doc = new RandomNotes(seed).doc();
    const html = toHtml(doc);
    expect(fromHtml(html), html).toEqual(asHtmlKeepsIt(doc));
    expect(yDocToDoc(docToYDoc(doc)), html).toEqual(doc);
    expect(docOf(linesOf(doc).lines), html).toEqual(doc);
    expect(unsupportedShapes(doc)).toEqual([]);
  }
});

test('no text makes the reader fail, and what it wrote once it reads the same again', () => {
  const pieces = [
    '<p>',
    '</p>',
    '<ul>',
    '<li>',
    '</li>',
    '<b',
    '>',
    '"',
    "'",
    '=',
    '<!--',
    '-->',
    '<a href="x">',
    '&',
    '#x41;',
    '&lt;',
    '<blockquote>',
    '<div>',
    '</div>',
    'a',
    ' ',
    '\n',
    '<br/>',
    '<pre><code>',
    '</x',
    '<img data-attachment-id=1>',
    '/',
  ];
  for (let seed = 0; seed < DOCUMENTS; seed++) {
    const random = new RandomNotes(seed);
    const html = Array.from({ length: random.below(30) }, () => random.pick(pieces)).join('');
    const once = canonicalHtml(html);
    expect(canonicalHtml(once), html).toBe(once);
  }
});

test.each([
  { written: 'a single decoding', html: '<p>&amp;amp;</p>', text: '&amp;' },
  {
    written: 'hexadecimal, decimal and unknown references',
    html: '<p>&#x41;&#X42;&#67;&AMP;&#xD800;</p>',
    text: 'ABC&AMP;&#xD800;',
  },
  { written: 'a "<" that begins no tag', html: '<p>1 < 2</p>rest', text: '1 rest' },
  { written: 'an unclosed quotation', html: '<p class="x>all</p>', text: '<p class="x>all</p>' },
  { written: 'an unknown element', html: '<p>a<blink>b</blink></p>', text: 'ab' },
  { written: 'a picture within a paragraph', html: '<p>a<img data-attachment-id="1">b</p>', text: 'ab' },
  { written: 'plain text with a lone bracket', html: 'a < b &gt; c', text: 'a < b > c' },
  { written: 'a lone comment', html: '<!-- x --><p>a</p><!-- b', text: 'a' },
])('$written reads as text', ({ html, text }) => {
  expect(fromHtml(html)).toEqual([{ type: 'paragraph', inline: [{ text, marks: [] }] }]);
});

test('lists, check lists and files of other writers', () => {
  const html =
    '<ul data-type="TASKLIST"><li data-checked="True"><label><input></label><div><p>a</p><p>b</p></div></li></ul>' +
    '<ol><li><div>x</div><ul><li></li></ul>\n</li></ol>' +
    '<a class="big note-file-chip" data-attachment-id="f" data-file-size=" 12kB">r.pdf </a>';
  expect(fromHtml(html)).toEqual([
    { type: 'checkList', items: [{ checked: true, inline: [{ text: 'ab', marks: [] }] }] },
    {
      type: 'orderedList',
      items: [
        [
          { type: 'paragraph', inline: [{ text: 'x', marks: [] }] },
          { type: 'bulletList', items: [emptyDoc()] },
        ],
      ],
    },
    { type: 'fileChip', attachmentId: 'f', fileName: 'r.pdf', fileSize: 12, fileMime: '' },
  ]);
});

test('a body made to choke its reader takes no longer than any other of its size', () => {
  const started = performance.now();
  for (const piece of ['<blockquote>', '<ul><li>', '<b>', '</i><b>', '<a ', '&a', '<p x="', "<!--'"]) {
    const doc = fromHtml(piece.repeat(300_000 / piece.length));
    expect(toHtml(doc).length).toBeLessThan(2_000_000);
    expect(yDocToDoc(docToYDoc(doc)).length).toBe(doc.length);
  }
  expect(performance.now() - started).toBeLessThan(20_000);
});

test('pictures are found inside lists and quotes, and files are none', () => {
  const image = { type: 'image', attachmentId: 'a' } as const;
  const file = { type: 'fileChip', attachmentId: 'f', fileName: 'Plan.pdf', fileSize: 1, fileMime: '' } as const;
  const quoted: NoteBlock = { type: 'bulletList', items: [[{ type: 'blockquote', content: [file, image] }]] };
  expect(imageAttachmentIdsOf([quoted, image])).toEqual(['a', 'a']);
  expect(collectAttachmentIds([quoted])).toEqual(['f', 'a']);
});

test('marks have one order and each stands once; the last link wins', () => {
  const link = (href: string) => ({ type: 'link' as const, href });
  expect(normalizeMarks(['italic', 'bold', 'bold', 'blink' as never, link('a'), link('b'), link('')])).toEqual([
    'bold',
    'italic',
    link('b'),
  ]);
  const runs = [
    { text: 'a', marks: [link('')] },
    { text: '', marks: ['bold' as const] },
    { text: 'b', marks: [] },
  ];
  expect(normalizeInline(runs)).toEqual([{ text: 'ab', marks: [] }]);
  expect(docsEqual(emptyDoc(), [...emptyDoc(), ...emptyDoc()])).toBe(false);
});

test.each([
  { shape: 'quoteInItem', doc: [{ type: 'bulletList', items: [[{ type: 'blockquote', content: emptyDoc() }]] }] },
  { shape: 'quoteInQuote', doc: [{ type: 'blockquote', content: [{ type: 'blockquote', content: emptyDoc() }] }] },
  { shape: 'headingLevel', doc: [{ type: 'heading', level: 9, inline: [] }] },
  { shape: 'unknownMark', doc: [{ type: 'paragraph', inline: [{ text: 'a', marks: ['blink'] }] }] },
  { shape: 'unknownBlock', doc: [{ type: 'callout', text: 'a' }] },
  { shape: 'malformed', doc: [null] },
  { shape: 'notADoc', doc: 'a' },
])('the lines do not hold $shape', ({ shape, doc }) => {
  expect(unsupportedShapes(doc)).toEqual([shape]);
  expect(modelHolds(doc)).toBe(false);
});

test('the text of the lines is what the editor shows', () => {
  const doc = fromHtml('<ol><li><p>a</p></li><li><img data-attachment-id="i"></li></ol><pre><code>x\n\ny</code></pre>');
  expect(linesOf(doc).text).toBe('1. a\n2. \n\ufffc\nx\n\ny\n');
  expect(linesOf([]).lines).toEqual(linesOf(emptyDoc()).lines);
});

test('Base64 gives the bytes whatever stands between its characters', () => {
  const bytes = Uint8Array.from({ length: 256 }, (_, at) => at);
  for (let length = 0; length < 20; length++) {
    const part = bytes.subarray(250 - length, 250);
    const text = bytesToBase64(part);
    expect(text).toBe(Buffer.from(part).toString('base64'));
    expect(base64ToBytes(text.replace(/=/g, '').replace(/(.)/g, '$1-\n'))).toEqual(part);
  }
  expect(base64ToBytes('QUJDR')).toEqual(Uint8Array.from([65, 66, 67]));
});
