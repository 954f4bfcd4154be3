import * as Y from 'yjs';

// Copies of texts that others go on writing in. Each letter of a copy has an id that follows from the old one's, so that
// whoever copies one later, on whichever phone, puts it where it belongs, and what two have copied stands there once.

export type Content = Y.Item['content'];

/** FNV-1a. */
export function hash32(text: string): number {
  let hash = 0x811c9dc5;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193);
  return hash >>> 0;
}

/** Who wrote in a text has a client of his own in each copy, which counts what he wrote there from 0. */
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

/** The item's content without the letters that are not kept. */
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
 * The items for a copy of a text, by the client who makes them. `kept` tells which letters go along, a plain copy has no
 * marks; what is left out keeps its number.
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
    // A state made by hand can name a neighbour from another text.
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

/** What a document knows already it leaves alone. */
export function updateOf(clients: Y.Item[][]): Uint8Array {
  const encoder = new Y.UpdateEncoderV1();
  encoder.writeLen(clients.length);
  for (const items of clients) {
    encoder.writeLen(items.length);
    encoder.writeClient(items[0].id.client);
    encoder.writeLen(items[0].id.clock);
    for (const item of items) item.write(encoder, 0);
  }
  // Nothing is deleted.
  encoder.writeLen(0);
  return encoder.toUint8Array();
}
