import type { RepeatableOptions } from '../../core/requests/options';
import type { DatabaseReadContext, DatabaseReadGuard, ReadGuardPage, ReadRefusal } from '../services';

const waitLimitMs = 25_000;
const timedOutCode = 'DATABASE_READ_TIMEOUT';

/** Database hosts from before the codes send only this text. */
const staleGrantText = '商品数据库的权限已更新，请重新连接。';

const cancellations = {
  scope: '账号或商品数据库已变化，本次读取已取消',
  background: '页面已转到后台，本次商品读取已取消',
  cancelled: '本次商品读取已取消',
} as const;

/** An abort like any other: callers drop the read without a word. */
function cancellation(databaseReadReason: keyof typeof cancellations): Error {
  const error = new Error(cancellations[databaseReadReason]);
  error.name = 'AbortError';
  return Object.assign(error, { databaseReadReason });
}

function unavailable(message: string, code?: string): Error {
  return Object.assign(new Error(message), { status: 503, ...(code ? { code } : {}) });
}

function isSameScope(before: DatabaseReadContext, now: DatabaseReadContext): boolean {
  return (
    before.android &&
    now.android &&
    before.accountId === now.accountId &&
    before.accountScope === now.accountScope &&
    (!before.resourceId || before.resourceId === now.resourceId)
  );
}

/** Sessions are told apart by their token: the record is also replaced when its lease has been verified. */
function isRenewed(before: DatabaseReadContext, now: DatabaseReadContext): boolean {
  return before.generation !== now.generation || before.session?.access_token !== now.session?.access_token;
}

function isReady(context: DatabaseReadContext): boolean {
  return !context.pending && context.ready && context.resourceId !== '';
}

function methodOf({ method = 'GET' }: RepeatableOptions): string {
  return method.toUpperCase();
}

/** The connection check outlives a read that stops waiting for it. */
function waitUntil(deadline: number, settled: Promise<unknown>, signal?: AbortSignal | null): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const end = () => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', cancel);
    };
    const fail = (error: unknown) => {
      end();
      reject(error);
    };
    const cancel = () => fail(cancellation('cancelled'));
    const timer = setTimeout(
      () => fail(unavailable('商品数据库连接超时，请稍后重试', timedOutCode)),
      Math.max(0, deadline - Date.now()),
    );
    signal?.addEventListener('abort', cancel);
    if (signal?.aborted) cancel();
    settled.then((value) => {
      end();
      resolve(value);
    }, fail);
  });
}

/** Holds reads of the store's database back until they can succeed. */
export function createDatabaseReadGuard(page: ReadGuardPage): DatabaseReadGuard {
  const whyUnavailable = () => page.lastError() ?? unavailable('商品数据库暂时无法连接，请稍后重试');

  function applies(url: string, options: RepeatableOptions = {}): boolean {
    // A connection check must not wait for itself.
    if (methodOf(options) !== 'GET' || options.connectionDetection) return false;
    const { android, accountId } = page.context();
    return android && accountId !== '' && page.protectedRead(url);
  }

  /** The present context, as long as the read still makes sense in it. */
  function contextFor(begun: DatabaseReadContext, signal?: AbortSignal | null): DatabaseReadContext {
    const context = page.context();
    if (!isSameScope(begun, context)) throw cancellation('scope');
    if (signal?.aborted) throw cancellation('cancelled');
    if (context.hidden) throw cancellation('background');
    // From the first database on, another one is another scope.
    begun.resourceId ||= context.resourceId;
    return context;
  }

  async function beforeRead(url: string, options: RepeatableOptions = {}): Promise<DatabaseReadContext | null> {
    if (!applies(url, options)) return null;
    const { signal } = options;
    const begun = { ...page.context() };
    const deadline = Date.now() + waitLimitMs;
    let hasAskedForCheck = false;
    for (;;) {
      const before = contextFor(begun, signal);
      if (isReady(before)) return before;
      if (Date.now() >= deadline) throw unavailable('恢复商品数据库连接超时，请稍后重试', timedOutCode);
      if (!before.pending && hasAskedForCheck) throw whyUnavailable();
      hasAskedForCheck ||= !before.pending;
      await waitUntil(deadline, before.pending ? page.waitForConnection() : page.reconnect(), signal);
      const after = contextFor(begun, signal);
      if (!after.pending && !isReady(after)) throw whyUnavailable();
    }
  }

  async function recover(
    sent: DatabaseReadContext | null,
    url: string,
    options: RepeatableOptions,
    refusal: ReadRefusal,
  ): Promise<boolean> {
    if (!sent || methodOf(options) !== 'GET' || options.signal?.aborted) return false;
    if (options.databaseReadAuthorizationRetried || options.connectionDetection) return false;
    const isStaleGrant = refusal.code === 'GRANT_STALE' || (!refusal.code && refusal.message === staleGrantText);
    if (refusal.status !== 403 || !isStaleGrant) return false;
    // Refused under the very connection it was sent on, the read would be refused again.
    const now = page.context();
    if (!isSameScope(sent, now) || !(now.pending || isRenewed(sent, now))) return false;
    const ready = await beforeRead(url, options);
    return ready !== null && isSameScope(sent, ready) && isRenewed(sent, ready);
  }

  return { applies, beforeRead, recover };
}
