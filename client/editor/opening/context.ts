/*
 * Reads the editor's context for one product, and pages of supplier choices, and hands them out
 * only while they still belong to the current scope and opening. Each load raises a generation
 * number that travels with the request and must come back in the reply; a read that was overtaken
 * ends in StaleScopeError. Scope changes are noticed when a method compares the scope, not by an
 * event. A refused right drops everything kept, and a host without this kind of read leaves a mark
 * that allows the separate reads instead.
 */
import { editorPaths, type PosProductEditorContext, productParts } from '../../../contract/editor';
import { purchasePaths } from '../../../contract/purchase';
import type { SupplierChoicesReply } from '../../../contract/suppliers';
import { errorCode, errorStatus } from '../../core/requests/error';
import type { Services } from '../../core/services';
import type { ProductEditorContext } from '../inner-services';

const keptMs = 60_000;
const keptChoices = 20;
const choicesPerPage = 50;
/** How a store's computer says that it doesn't know the context. */
const unsupported = 'EDITOR_CONTEXT_UNSUPPORTED';

/** What was read belongs to another product or database by now: nothing to tell the user. */
export class StaleScopeError extends Error {
  override readonly name = 'StaleScopeError';
  constructor() {
    super('当前商品或数据库已切换');
  }
}

interface ContextOptions {
  signal?: AbortSignal;
  resourceId?: string;
}

class ContextError extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

const isDenied = (error: unknown): boolean => [401, 403].includes(errorStatus(error));

/**
 * Both the status and the code must match, so an ordinary 404 stays an error and doesn't open the
 * way to the separate reads.
 */
function isUnsupported(error: unknown): boolean {
  return [404, 426].includes(errorStatus(error)) && errorCode(error) === unsupported;
}

/**
 * An empty resourceId accepts any named database. The version is tested as an integer and not for
 * truth, because 0 is a valid one.
 */
function belongsTo(reply: PosProductEditorContext, barcode: string, token: string, resourceId: string): boolean {
  return (
    reply.protocol === 1 &&
    reply.generation === token &&
    String(reply.barcode) === barcode &&
    String(reply.product?.barcode) === barcode &&
    Boolean(reply.product.gid) &&
    Number.isInteger(reply.details?.version) &&
    Boolean(reply.resource) &&
    (resourceId === '' || String(reply.resource) === resourceId)
  );
}

function isComplete(reply: SupplierChoicesReply): boolean {
  return (
    reply.protocol === 1 && Boolean(reply.resource) && Array.isArray(reply.items) && typeof reply.has_more === 'boolean'
  );
}

/** Holds one product's context. Whatever was read for an older scope or an older opening is never served again. */
export class EditorContext implements ProductEditorContext {
  #scope: string;
  /**
   * Rises with every load, reset, invalidation and noticed change of scope; whatever remembers an
   * older number is out of date.
   */
  #generation = 0;
  #current: { scope: string; reply: PosProductEditorContext } | null = null;
  /** The end of the last read, good or bad. */
  #lastRead: Promise<unknown> | null = null;
  /** The product whose context the database's host is too old to give. */
  #legacy: { generation: number; barcode: string } | null = null;
  /**
   * The order of insertion serves as the order of use: the first key is the one used longest ago.
   */
  readonly #choices = new Map<string, { at: number; value: SupplierChoicesReply }>();

  constructor(
    private readonly api: Services['api'],
    private readonly scopeNow: () => string,
    private readonly now: () => number = Date.now,
    private readonly tellReady: () => void = () => {},
  ) {
    this.#scope = scopeNow();
  }

  #forget(): void {
    this.#current = null;
    this.#legacy = null;
  }

  #checkScope(): void {
    const scope = this.scopeNow();
    if (scope === this.#scope) return;
    this.#scope = scope;
    this.#generation += 1;
    this.#forget();
    this.#choices.clear();
  }

  /** Answers whether what was begun now is still wanted later. */
  #hold(signal?: AbortSignal): () => boolean {
    const [scope, generation] = [this.#scope, this.#generation];
    // Asks for the scope anew instead of trusting the stored one, so a change that no method has
    // noticed yet counts too.
    return () => signal?.aborted !== true && scope === this.scopeNow() && generation === this.#generation;
  }

  async #read<Reply>(path: string, signal: AbortSignal | undefined, isCurrent: () => boolean): Promise<Reply> {
    try {
      const options = {
        preserveDatabaseSessionOnForbidden: true,
        transientRetry: false,
        ...(signal ? { signal } : {}),
      };
      const reply = await this.api<Reply>(path, options);
      if (!isCurrent()) throw new StaleScopeError();
      return reply;
    } catch (error) {
      // Comes before the check for a refused right: a late 403 of an overtaken read must not throw
      // away what a newer one has brought.
      if (!isCurrent()) throw new StaleScopeError();
      if (isDenied(error)) this.invalidate();
      throw error;
    }
  }

  load(barcode: string, options: ContextOptions = {}): Promise<PosProductEditorContext | null> {
    const read = this.#load(barcode, options);
    // Those who wait learn only that the read has ended; its error goes to the caller of load.
    this.#lastRead = read.catch(() => {});
    return read;
  }

  /**
   * Waits for running reads instead of overtaking them, then uses what they brought or loads by
   * itself. If its own load is overtaken it tries once more; a second time, the error reaches the
   * caller. After an abort, the second round throws the signal's own reason.
   */
  async whenRead(barcode: string, options: ContextOptions = {}): Promise<PosProductEditorContext | null> {
    const read = async (): Promise<PosProductEditorContext | null> => {
      await this.#untilNothingIsRead();
      options.signal?.throwIfAborted();
      const known = this.peek(barcode);
      // Where the separate reads are allowed this returns null, since another load would end that
      // permission.
      return known || this.legacyAllowed(barcode) ? known : this.load(barcode, options);
    };
    return read().catch((error: unknown) => {
      if (error instanceof StaleScopeError) return read();
      throw error;
    });
  }

  async #untilNothingIsRead(): Promise<void> {
    let awaited: unknown;
    // Another load may have begun during the wait, so this goes on until the promise awaited is
    // still the last one.
    while (awaited !== this.#lastRead) {
      awaited = this.#lastRead;
      await awaited;
    }
  }

  async #load(barcode: string, { signal, resourceId = '' }: ContextOptions): Promise<PosProductEditorContext | null> {
    this.#checkScope();
    // Raised and emptied before the request goes out: the former product is gone even if this read
    // fails. The first load sends g1; if the scope has changed before the second, that one sends
    // g3.
    this.#generation += 1;
    this.#forget();
    const [generation, scope] = [this.#generation, this.#scope];
    const token = `g${generation}`;
    const path = `${editorPaths.product}${encodeURIComponent(barcode)}${productParts.editorContext}?generation=${token}`;
    let reply: PosProductEditorContext;
    try {
      reply = await this.#read<PosProductEditorContext>(path, signal, this.#hold(signal));
    } catch (error) {
      if (!isUnsupported(error)) throw error;
      this.#legacy = { generation, barcode };
      return null;
    }
    if (!belongsTo(reply, barcode, token, resourceId)) {
      throw new ContextError(409, '读到的商品资料与所选商品不一致，请重新打开商品');
    }
    if (reply.status?.state === 'unavailable') throw new ContextError(503, '商品数据库暂时没有响应，请稍后重试');
    // Stored before tellReady runs, so whoever is told can already peek at the reply.
    this.#current = { scope, reply };
    this.tellReady();
    return reply;
  }

  peek(barcode: string): PosProductEditorContext | null {
    this.#checkScope();
    const reply = this.#current?.reply;
    return reply && String(reply.barcode) === String(barcode) ? reply : null;
  }

  /**
   * Null means that no context is held for this product, while a missing right throws 403, so the
   * two can be told apart.
   */
  purchase(barcode: string) {
    const reply = this.peek(barcode);
    if (!reply) return null;
    if (reply.purchase_context?.state !== 'verified') throw new ContextError(403, '没有查看这件商品进货资料的权限');
    return reply.purchase_context.purchase;
  }

  async choices(
    barcode: string,
    { q = '', cursor = '', signal }: { q?: string; cursor?: string; signal?: AbortSignal } = {},
  ): Promise<SupplierChoicesReply> {
    this.#checkScope();
    // Empty while no product is held; the comparison with the reply's bindings is then left out.
    const bindings = this.#current?.reply.physical_binding_generation ?? '';
    const key = JSON.stringify([this.#scope, bindings, q, cursor]);
    const kept = this.#choices.get(key);
    if (kept && this.now() - kept.at < keptMs) {
      // Put in again at the end as the page used last, but with its old time: use doesn't prolong
      // the minute. At 59,999 ms it is still served, at 60,000 it is read anew.
      this.#choices.delete(key);
      this.#choices.set(key, kept);
      return structuredClone(kept.value);
    }
    const query = new URLSearchParams({ barcode, q, cursor, limit: String(choicesPerPage) });
    const path = `${purchasePaths.supplierChoices}?${query}`;
    // Doesn't raise the generation, so several pages can be read side by side, but a load
    // meanwhile makes them stale.
    const reply = await this.#read<SupplierChoicesReply>(path, signal, this.#hold(signal));
    if (!isComplete(reply)) throw new Error('供应商选项未完整返回');
    if (bindings && reply.physical_binding_generation && reply.physical_binding_generation !== bindings) {
      this.invalidate();
      throw new ContextError(409, '这件商品的供应商关联已变化，请重新打开商品');
    }
    this.#keep(key, reply);
    return reply;
  }

  #keep(key: string, value: SupplierChoicesReply): void {
    // Setting an existing key would leave it at its old place in the map. With a 21st page the
    // loop drops the first key and stops at the next.
    this.#choices.delete(key);
    this.#choices.set(key, { at: this.now(), value: structuredClone(value) });
    for (const oldest of this.#choices.keys()) {
      if (this.#choices.size <= keptChoices) return;
      this.#choices.delete(oldest);
    }
  }

  /**
   * Unlike invalidate, this keeps the supplier choices unless the scope has changed.
   */
  reset(): void {
    this.#generation += 1;
    this.#forget();
    this.#checkScope();
  }

  invalidate(): void {
    this.#generation += 1;
    this.#forget();
    this.#choices.clear();
  }

  /**
   * A caller may pass the generation it began with, as legacyEpoch gave it; once another opening
   * has begun, the answer is false.
   */
  legacyAllowed(barcode: string, generation?: number | null): boolean {
    this.#checkScope();
    return (
      this.#legacy?.generation === this.#generation &&
      String(this.#legacy.barcode) === String(barcode) &&
      (generation === undefined || generation === null || generation === this.#generation)
    );
  }

  legacyEpoch(barcode: string): number | null {
    return this.legacyAllowed(barcode) ? this.#generation : null;
  }
}
