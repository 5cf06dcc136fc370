import type { HostPort } from '../client/core/host/bridges';
import { ApiError } from '../client/core/requests/error';

export type PortRequest = Record<string, unknown> & { id: string };

/** A message port whose requests are answered by a function; what it adds to every reply comes from `stamp`. */
export function openPort(
  answer: (request: PortRequest) => unknown,
  result: 'data' | 'result' = 'data',
  stamp: () => object = () => ({}),
): HostPort {
  const port: HostPort = {
    onmessage: null,
    postMessage(text) {
      const request: PortRequest = JSON.parse(text);
      // The app answers from another thread: never before the page has returned.
      queueMicrotask(async () => {
        const reply = await settle(() => answer(request), result);
        port.onmessage?.({ data: JSON.stringify({ id: request.id, ...reply, ...stamp() }) });
      });
    },
  };
  return port;
}

async function settle(run: () => unknown, result: string): Promise<object> {
  try {
    return { ok: true, [result]: (await run()) ?? null };
  } catch (error) {
    const { status, code } = error instanceof ApiError ? error : {};
    const message = error instanceof Error ? error.message : String(error);
    return { ok: false, error: message, ...(status && { status }), ...(code && { code }) };
  }
}
