import * as Y from 'yjs';

// Copies of collaborative texts in which others are still writing. The ids of the copied letters are derived from the
// old ones. So the copies of two phones merge into one, and letters added to the old text later can still be copied.

export type Content = Y.Item['content'];

/** The FNV-1a hash of a text. */
export function hash32(text: string): number {
  let hash = 0x811c9dc5;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193);
  return hash >>> 0;
}

/** In a copy of the text, this client id replaces `client`, and its clock starts at 0. */
export const copyClient = (text: Y.Text, copy: Y.ID, client: number) =>
  hash32(JSON.stringify([text._item!.id, copy, client]));

export const itemOf = (
  id: Y.ID,
  content: Content,
  { origin = null, rightOrigin = null, parent = null, parentSub = null }: Partial<Y.Item>,
) => new Y.Item(id, null, origin, null, rightOrigin, parent, parentSub, content);

export function itemsIn(type: Y.AbstractType<any>): Y.Item[] {
  const items: Y.Item[] = [];
  for (let item = type._start; item; item = item.right) items.push(item);
  return items;
}

export const lettersOf = ({ deleted, content }: Y.Item) =>
  !deleted && content instanceof Y.ContentString ? content.str : '';

/** The item's content for a copy. Letters that are not kept become deleted content of the same length. */
function contentsOf(item: Y.Item, kept: boolean[], isPlain: boolean): Content[] {
  const letters = lettersOf(item);
  if (!letters) return [item.deleted || isPlain ? new Y.ContentDeleted(item.length) : item.content.copy()];
  const contents: Content[] = [];
  for (let from = 0; from < letters.length; ) {
    const next = kept.indexOf(!kept[from], from);
    const to = next < 0 ? letters.length : next;
    contents.push(kept[from] ? new Y.ContentString(letters.slice(from, to)) : new Y.ContentDeleted(to - from));
    from = to;
  }
  return contents;
}

/**
 * The items for a copy of a text, grouped by client. `kept` tells which letters are copied; a plain copy has no marks.
 * Whatever is left out still takes up its clock values, so that letters get the same ids in every copy.
 */
export function copyText(text: Y.Text, copy: Y.ID, kept: boolean[], { isPlain }: { isPlain: boolean }): Y.Item[][] {
  const byClient = new Map<number, Y.Item[]>();
  const contents = new Map<Y.Item, Content[]>();
  const clocks = new Map<Y.Item, number>();
  const items = itemsIn(text);
  let at = 0;
  for (const item of items) {
    const end = at + lettersOf(item).length;
    contents.set(item, contentsOf(item, kept.slice(at, end), isPlain));
    at = end;
  }
  for (const item of items.sort((a, b) => a.id.clock - b.id.clock)) {
    const own = byClient.get(item.id.client) ?? [];
    const last = own.at(-1);
    clocks.set(item, last ? clocks.get(last)! + last.length : 0);
    own.push(item);
    byClient.set(item.id.client, own);
  }
  const copyOf = (id: Y.ID | null) => {
    // In an invalid document, a letter's `origin` or `rightOrigin` can lie in another text. The copied letter then gets
    // null instead.
    const item = id && byClient.get(id.client)?.find((own) => own.id.clock <= id.clock && id.clock <= own.lastId.clock);
    if (!item) return null;
    return Y.createID(copyClient(text, copy, id.client), clocks.get(item)! + id.clock - item.id.clock);
  };
  return [...byClient.values()].map((own) =>
    own.flatMap((item) => {
      let id = copyOf(item.id)!;
      let origin = copyOf(item.origin);
      const rightOrigin = copyOf(item.rightOrigin);
      return contents.get(item)!.map((content) => {
        const part = itemOf(id, content, { origin, rightOrigin, parent: copy });
        origin = part.lastId;
        id = Y.createID(id.client, id.clock + part.length);
        return part;
      });
    }),
  );
}

/** Encodes the items as a Yjs update. A document that already has some of them skips these. */
export function updateOf(clients: Y.Item[][]): Uint8Array {
  const encoder = new Y.UpdateEncoderV1();
  encoder.writeLen(clients.length);
  for (const items of clients) {
    encoder.writeLen(items.length);
    encoder.writeClient(items[0].id.client);
    encoder.writeLen(items[0].id.clock);
    for (const item of items) item.write(encoder, 0);
  }
  // An empty set of deletions.
  encoder.writeLen(0);
  return encoder.toUint8Array();
}
