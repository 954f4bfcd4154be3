declare const self: ServiceWorkerGlobalScope;

export interface AskedFile {
  url: string;
  range: string | null;
  destination: RequestDestination;
}

export interface FileAnswer {
  status: number;
  headers: Array<[string, string]>;
  body: ArrayBuffer;
}

/** How long to wait for an answer: a page that is just being closed never sends one. */
const PATIENCE_MS = 30_000;

/** Asks the open pages to read a stored file, since Safari 17 does not let service workers read it themselves. */
export async function askPages({ url, headers, destination }: Request): Promise<Response> {
  const askedFile: AskedFile = { url, range: headers.get('Range'), destination };
  const pages = await self.clients.matchAll({ type: 'window' });
  const answer = await new Promise<FileAnswer | null>((resolve) => {
    setTimeout(resolve, PATIENCE_MS, null);
    for (const page of pages) {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = ({ data }) => resolve(data);
      page.postMessage({ askedFile }, [port2]);
    }
  });
  return answer ? new Response(answer.body, answer) : new Response(null, { status: 404 });
}
