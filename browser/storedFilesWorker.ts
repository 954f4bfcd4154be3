import type { AskedFile, FileAnswer } from './askPages';
import { answerStoredFile } from './storedFiles';

// Runs as a worker of the page, and reads files for a service worker that may not do so itself.

self.onmessage = async ({ data, ports }: MessageEvent<AskedFile>) => {
  const { url, range, destination } = data;
  const headers = new Headers(range === null ? {} : { Range: range });
  const response = await answerStoredFile({ url, headers, destination }).catch(
    () => new Response(null, { status: 404 }),
  );
  const body = await response.arrayBuffer();
  const answer: FileAnswer = { status: response.status, headers: [...response.headers], body };
  ports[0].postMessage(answer, [body]);
};
