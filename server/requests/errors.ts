import type { ErrorReply } from '../../contract/values';

/** A request that the server declines; the error handler sends it as it stands. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly reply: ErrorReply,
  ) {
    super(typeof reply.detail === 'string' ? reply.detail : reply.detail.message);
  }
}

type Extra = Omit<ErrorReply, 'detail' | 'code'>;

/** Refused for its content; `field` names the input that the page should mark. */
export const invalidInput = (message: string, field?: string): Refusal =>
  new Refusal(400, { detail: message, code: 'INVALID_INPUT', ...(field ? { field } : {}) });

const sessionExpired = 'LUMATRA_SESSION_EXPIRED';

export const notSignedIn = (): Refusal =>
  new Refusal(401, { detail: { message: '登录已过期，请重新登录。', code: sessionExpired }, code: sessionExpired });

/** Never for something that doesn't exist: devices wipe their copies on a 403. */
export const notAllowed = (message = '您没有进行此操作的权限。', code = 'PERMISSION_REQUIRED'): Refusal =>
  new Refusal(403, { detail: message, code });

export const notFound = (message: string, code?: string): Refusal =>
  new Refusal(404, { detail: message, ...(code ? { code } : {}) });

/** Pages go by the code: another one than this needs a name in the contract. */
export const conflict = (message: string, code = 'VERSION_CONFLICT', extra: Extra = {}): Refusal =>
  new Refusal(409, { detail: message, code, ...extra });

export const tooOften = (message: string): Refusal => new Refusal(429, { detail: message, code: 'TOO_MANY_REQUESTS' });

export const notReady = (message: string, status: 502 | 503 | 504 = 503): Refusal =>
  new Refusal(status, { detail: message });

const databaseDamaged = 'DATABASE_DAMAGED';

/** The store's whole database, or a part of it, can't be read. Tills and phones come back with what they have. */
export const damagedDatabase = (status: 409 | 503 = 503): Refusal =>
  new Refusal(status, { detail: '商品数据库已损坏，请恢复最近的备份。', code: databaseDamaged });

export const tellsOfDamage = (error: unknown): boolean =>
  error instanceof Refusal && error.reply.code === databaseDamaged;

/** An error of a database whose file can't be read, at its beginning or further back. */
export const isUnreadable = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && /^SQLITE_(CORRUPT|NOTADB|IOERR_(SHORT_)?READ)/.test(String(error.code));

/** The first of the products by name, and how many there are: “A”、“B”、“C”等 9 件商品. */
export function nameProducts(names: readonly string[]): string {
  const named = names.slice(0, 3).map((name) => `“${name}”`);
  return `${named.join('、')}${names.length > 3 ? `等 ${names.length} 件商品` : ''}`;
}

const fullDisk = '磁盘已满，操作没有完成。请在存放商品资料的电脑上清理出空间，然后重试。';
const notWritable = '存放商品资料的文件夹不能写入，操作没有完成。请检查那台电脑的磁盘和权限，然后重试。';

/** What to answer for an error: itself, or why data couldn't be written, where people can do something about it. */
export function refusalFor(error: unknown): Refusal | undefined {
  if (error instanceof Refusal) return error;
  const code = error instanceof Error && 'code' in error ? String(error.code) : '';
  if (code === 'SQLITE_FULL' || code === 'ENOSPC') return new Refusal(507, { detail: fullDisk, code: 'DISK_FULL' });
  if (/^SQLITE_READONLY|^EROFS$/.test(code)) return new Refusal(507, { detail: notWritable, code: 'READ_ONLY' });
  if (isUnreadable(error)) return damagedDatabase();
  // Whoever had begun while a damaged database was exchanged still has the former one, which is closed.
  if (
    code.startsWith('SQLITE_BUSY') ||
    (error instanceof TypeError && error.message.endsWith('connection is not open'))
  )
    return notReady('商品数据库正忙，可能在恢复备份，操作没有完成。请稍等一会儿再试。');
  return undefined;
}
