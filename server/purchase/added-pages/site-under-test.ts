/*
 * Runs an HTTP server on a free port of this computer, as a website whose answers the caller
 * decides.
 */
import { createServer, type RequestListener } from 'node:http';

export interface Site {
  origin: string;
  close(): Promise<void>;
}

/** A wholesaler's website on this computer. */
export async function openSite(answer: RequestListener): Promise<Site> {
  const server = createServer(answer);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const address = server.address();
  if (typeof address !== 'object' || !address) throw new Error('The site has no port.');
  return {
    origin: `http://127.0.0.1:${address.port}`,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        // `close` alone would wait for requests that are still unanswered.
        server.closeAllConnections();
      }),
  };
}
