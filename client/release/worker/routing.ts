import { fetchWholeFile } from '../../core/requests/whole-file';
import { digest, isIntact, versionTag } from './completeness';
import {
  ANDROID_BUNDLED_PROGRAM,
  CACHE_NAME,
  isShellPath,
  NETWORK_ONLY_SETUP_PATHS,
  pageRoutes,
  programResource,
  SHELL,
} from './program-files';

const pageFiles: Record<string, string> = { '/': '/app.html', '/app': '/app.html', '/login': '/login.html' };
const alwaysFresh = ['/employee', '/employee.js'];

/** Lets the worker live until what it keeps beside the answer is stored. */
type KeepAlive = (work: Promise<unknown>) => void;

/** The answer to a request of a page; null leaves it to the browser. */
export function answerRequest(request: Request, keepAlive: KeepAlive): Promise<Response> | null {
  const url = new URL(request.url);
  const { pathname } = url;
  if (request.method !== 'GET') return null;
  if (url.origin !== self.location.origin || pathname.startsWith('/api/')) return null;
  if (NETWORK_ONLY_SETUP_PATHS.includes(pathname)) return fetch(request, { cache: 'no-store' });
  if (alwaysFresh.includes(pathname)) return fetch(request, { cache: 'no-store', redirect: 'error' });
  if (pathname === '/developer' || pathname.startsWith('/developer/')) return null;
  if (request.mode !== 'navigate' && !/\.(?:js|css)$/i.test(pathname) && !isShellPath(pathname)) return null;
  const tag = url.searchParams.get('v') ?? '';
  if (programResource(url) && versionTag.test(tag)) return answerTagged(request, tag);
  return answerFromNetwork(request, url, keepAlive);
}

/** A tagged file never changes, so the kept one is as good as the server's; any other under its tag is refused. */
async function answerTagged(request: Request, tag: string): Promise<Response> {
  const kept = await find(request.url);
  if (kept) return kept;
  const fetched = await fetchWholeFile(request.url, { cache: 'no-store', redirect: 'error' });
  if (!fetched.ok) return fetched;
  if (!(await digest(fetched.clone())).startsWith(tag)) {
    return new Response('此页资源版本已变化，请保存工作后从账号中心更新', {
      status: 409,
      headers: { 'Content-Type': 'text/plain; charset=utf-8' },
    });
  }
  // A page fetches a file first and runs it then: by that time it is here.
  if (!ANDROID_BUNDLED_PROGRAM) await keep(request, fetched.clone());
  return fetched;
}

async function answerFromNetwork(request: Request, url: URL, keepAlive: KeepAlive): Promise<Response> {
  const isPage = request.mode === 'navigate';
  let fetched: Response;
  try {
    const fetching = fetch(request);
    const late = (await isLate(fetching)) && (await findKept(request, url));
    if (late) return late;
    fetched = await fetching;
  } catch (error) {
    const kept = await findKept(request, url);
    if (kept) return kept;
    throw isPage ? error : new Error('offline asset unavailable');
  }
  if (fetched.status >= 500) return (await findKept(request, url)) ?? fetched;
  const mayBeKept = isPage ? pageRoutes.includes(url.pathname) : programResource(url);
  const isForbidden = /no-store/i.test(fetched.headers.get('Cache-Control') ?? '');
  if (mayBeKept && !url.search && isIntact(fetched) && !isForbidden) keepAlive(keep(request, fetched.clone()));
  return fetched;
}

/** Behind a router whose line is dead nothing fails: no answer comes, for minutes. */
const longestWaitMs = 4000;

function isLate(fetching: Promise<unknown>): Promise<boolean> {
  return new Promise((resolve) => {
    setTimeout(() => resolve(true), longestWaitMs);
    const answered = (): void => resolve(false);
    fetching.then(answered, answered);
  });
}

async function findKept(request: Request, { pathname }: URL): Promise<Response | undefined> {
  const isPage = request.mode === 'navigate';
  return (await find(request)) ?? (isPage ? await find(pathname) : undefined) ?? findReleased(pathname);
}

/** What was never asked for while online is still there as a file of the release, under its tag. */
async function findReleased(path: string): Promise<Response | undefined> {
  const file = pageFiles[path] ?? path;
  const address = SHELL.find((entry) => entry.startsWith(`${file}?`));
  return address ? find(address) : undefined;
}

/** Only this release's files are ever served. A device whose storage fails goes on from the network. */
async function find(key: RequestInfo): Promise<Response | undefined> {
  try {
    return await (await caches.open(CACHE_NAME)).match(key);
  } catch {
    return undefined;
  }
}

async function keep(request: Request, response: Response): Promise<void> {
  try {
    await (await caches.open(CACHE_NAME)).put(request, response);
  } catch {
    // A full device must not cost the page its answer.
  }
}
