import { setTimeout as wait } from 'node:timers/promises';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { type SalaryIndexKey, salaryIndexKeys } from '../contract/payroll';
import { pesoSources, yuanMarkets } from '../contract/tools';
import { holdChange } from './catalog/held-changes';
import { type LanMode, lanModes } from './host/store-host';
import { hangUp } from './host/store-network';
import { arrive } from './payment-notices/demonstration/arrival';
import type { RunOutcome } from './purchase/runs/runs';
import { Refusal } from './requests/errors';
import { type Fields, fieldsOf } from './requests/input';
import { beginSaveFromEditor, type ProductRequest } from './saving/editor-save';
import type { ServedBy, Shop } from './shop';
import type { QuoteSource } from './tools/quote-sources';

/** Which requests something goes wrong with. */
export interface RequestsHit {
  /** A regular expression for the path without its query. */
  path: string;
  method?: string;
  /** Both listeners when absent. */
  on?: ServedBy;
  /** Every time when absent. */
  times?: number;
}

/** A delay ends early when the faults are mended. */
export type RequestFailure = {
  /** The work is done first, and only its answer suffers; else the request never gets that far. */
  hits?: 'answer';
} & (
  | { kind: 'delay'; ms: number }
  | { kind: 'status'; status: number }
  /** `silent`: the work is done, and its answer never goes out. */
  | { kind: 'abort' | 'not-json' | 'silent' }
  /**
   * For the editor's save: the product is changed, its details aren't, and nobody answers. Changes of units, and of the
   * order of categories, are taken down and not made.
   */
  | { kind: 'half-saved' }
);

/** As a journey orders it. */
export type Fault = RequestsHit & RequestFailure;

export interface HostSwitch {
  /** How the store's computer answers on the store's network. */
  lan?: LanMode;
  /** Whether the server reaches it. */
  online?: boolean;
  /** Whether the store's database answers on its own computer. */
  database?: boolean;
}

/** How the demonstration's wholesalers answer from now on. */
export interface CrawlSwitch {
  /** For each portion of a few hundred offers. */
  pause_ms?: number;
  status?: RunOutcome['status'];
  error?: string;
}

/** How the demonstration's payment provider answers from now on. */
export interface PaymentSwitch {
  /** How long it takes to read its records. */
  sync_ms?: number;
  /** Why they can't be read; "" when they can. */
  sync_error?: string;
}

/** How a source of exchange rates answers from now on; whatever is left out goes well. */
export interface QuoteSwitch {
  source: QuoteSource;
  pause_ms?: number;
  refuses?: boolean;
  /** A field that its answer lacks, such as "venta" or "cnh". */
  leaves_out?: string;
}

/** How a series of official figures is published from now on; whatever is left out goes well. */
export interface SalaryIndexSwitch {
  series: SalaryIndexKey;
  fails?: boolean;
  /** So many months are missing that others have. */
  lag_months?: number;
}

export const testPaths = {
  faults: '/__test/faults',
  host: '/__test/host',
  crawls: '/__test/crawls',
  payments: '/__test/payments',
  quotes: '/__test/quotes',
  salaryIndices: '/__test/salary-indices',
  /** A payment, named as in its record. All but `amount_minor` may be left out; with an id it is one that has changed. */
  paymentArrives: '/__test/payments/arrive',
} as const;

const endings = ['completed', 'partial', 'failed', 'needs_attention'] as const;

interface OpenFault {
  fault: Fault;
  left: number;
}

/** For journeys only: a released server has neither these paths nor the hook. */
export class TestControls {
  private faults: OpenFault[] = [];
  private mending = new AbortController();
  private readonly ofAnswers = new WeakMap<FastifyRequest, Fault>();
  private readonly ofSaves = new WeakSet<FastifyRequest>();

  constructor(private readonly shop: Shop) {
    shop.crawls.demonstration.pauseMs = 20;
    shop.payments.provider.pauseMs = 200;
  }

  addTo(app: FastifyInstance): void {
    app.addHook('onRequest', async (request, reply) => {
      const fault = this.faultFor(request);
      if (fault?.kind === 'half-saved') this.ofSaves.add(request);
      else if (fault?.hits === 'answer' || fault?.kind === 'silent') this.ofAnswers.set(request, fault);
      else if (fault) await commit(fault, request, reply, this.mending.signal);
    });
    app.addHook('preHandler', async (request: ProductRequest, reply) => {
      if (this.ofSaves.has(request) && isBegun(request)) hangUp(request, reply);
    });
    app.addHook('onSend', async (request, reply, answer) => {
      const fault = this.ofAnswers.get(request);
      return fault ? spoil(answer, fault, request, reply, this.mending.signal) : answer;
    });
    app.post(testPaths.faults, (request, reply) => {
      const fault = readFault(fieldsOf(request.body));
      this.faults.push({ fault, left: fault.times ?? Number.POSITIVE_INFINITY });
      return reply.status(204).send();
    });
    app.delete(testPaths.faults, (_request, reply) => {
      this.faults = [];
      this.mending.abort();
      this.mending = new AbortController();
      return reply.status(204).send();
    });
    app.post(testPaths.host, (request, reply) => {
      const fields = fieldsOf(request.body);
      if (fields.has('lan')) this.shop.host.lan = fields.oneOf('lan', lanModes);
      if (fields.has('online')) this.shop.host.online = fields.flag('online');
      if (fields.has('database')) this.shop.host.answers = fields.flag('database');
      this.shop.changes.wake(this.shop.host.resourceId ?? '');
      return reply.status(204).send();
    });
    this.addCrawls(app);
    this.addPayments(app);
    this.addQuotes(app);
    this.addSalaryIndices(app);
  }

  private addCrawls(app: FastifyInstance): void {
    app.post(testPaths.crawls, (request, reply) => {
      const { demonstration } = this.shop.crawls;
      const fields = fieldsOf(request.body);
      if (fields.has('pause_ms')) demonstration.pauseMs = fields.whole('pause_ms', { min: 0, max: 60_000 });
      if (fields.has('status'))
        demonstration.ending = { status: fields.oneOf('status', endings), error: fields.optionalText('error') };
      return reply.status(204).send();
    });
  }

  private addPayments(app: FastifyInstance): void {
    const { provider } = this.shop.payments;
    app.post(testPaths.payments, (request, reply) => {
      const fields = fieldsOf(request.body);
      if (fields.has('sync_ms')) provider.pauseMs = fields.whole('sync_ms', { min: 0, max: 60_000 });
      if (fields.has('sync_error')) provider.failure = fields.optionalText('sync_error');
      return reply.status(204).send();
    });
    app.post(testPaths.paymentArrives, (request) =>
      arrive(this.shop, this.shop.host.resourceId ?? '', fieldsOf(request.body)),
    );
  }

  private addQuotes(app: FastifyInstance): void {
    app.post(testPaths.quotes, (request, reply) => {
      const fields = fieldsOf(request.body);
      this.shop.quotes.behave(fields.oneOf('source', [...pesoSources, ...yuanMarkets, 'boc'] as const), {
        pauseMs: fields.optionalWhole('pause_ms', { min: 0, max: 60_000 }) ?? 0,
        refuses: fields.flag('refuses'),
        leavesOut: fields.optionalText('leaves_out') ?? '',
      });
      return reply.status(204).send();
    });
  }

  private addSalaryIndices(app: FastifyInstance): void {
    app.post(testPaths.salaryIndices, (request, reply) => {
      const fields = fieldsOf(request.body);
      this.shop.salaryIndices.behave(fields.oneOf('series', salaryIndexKeys), {
        fails: fields.flag('fails'),
        lagMonths: fields.optionalWhole('lag_months', { min: 0, max: 30 }) ?? 0,
      });
      return reply.status(204).send();
    });
  }

  private faultFor(request: FastifyRequest): Fault | undefined {
    const path = request.url.split('?', 1)[0] ?? '';
    // A browser asks first whether it may send the request: that isn't the request yet.
    if (path.startsWith('/__test/') || request.method === 'OPTIONS') return undefined;
    const open = this.faults.find(
      ({ fault, left }) =>
        left > 0 &&
        new RegExp(fault.path).test(path) &&
        (fault.method ?? request.method) === request.method &&
        (fault.on ?? request.server.servedBy) === request.server.servedBy,
    );
    if (!open) return undefined;
    open.left -= 1;
    return open.fault;
  }
}

const otherPage = '<!doctype html><title>登录网络</title>';
const refusal = (status: number): object => ({ detail: `测试错误 ${status}` });

const delay = (ms: number, mended: AbortSignal): Promise<void> =>
  wait(ms, undefined, { signal: mended }).catch(() => undefined);

async function commit(
  fault: Fault,
  request: FastifyRequest,
  reply: FastifyReply,
  mended: AbortSignal,
): Promise<unknown> {
  switch (fault.kind) {
    case 'delay':
      return delay(fault.ms, mended);
    case 'status':
      return reply.status(fault.status).send(refusal(fault.status));
    case 'abort':
      return hangUp(request, reply);
    case 'not-json':
      return reply.type('text/html; charset=utf-8').send(otherPage);
  }
}

/** A save that is refused, or was done before, is for its route to answer. */
function isBegun(request: ProductRequest): boolean {
  try {
    if (!holdChange(request)) beginSaveFromEditor(request);
    return true;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}

/** What goes out in place of the answer. */
async function spoil(
  answer: unknown,
  fault: Fault,
  request: FastifyRequest,
  reply: FastifyReply,
  mended: AbortSignal,
): Promise<unknown> {
  switch (fault.kind) {
    case 'delay':
      await delay(fault.ms, mended);
      return answer;
    case 'status':
      reply.status(fault.status);
      return JSON.stringify(refusal(fault.status));
    case 'not-json':
      reply.type('text/html; charset=utf-8');
      return otherPage;
    case 'abort':
      request.raw.socket.destroy();
  }
  return new Promise<never>(() => {});
}

function readFault(fields: Fields): Fault {
  const where = {
    path: fields.text('path'),
    ...(fields.has('method') ? { method: fields.text('method') } : {}),
    ...(fields.has('on') ? { on: fields.oneOf('on', ['server', 'host'] as const) } : {}),
    ...(fields.has('times') ? { times: fields.whole('times', { min: 1 }) } : {}),
    ...(fields.has('hits') ? { hits: fields.oneOf('hits', ['answer'] as const) } : {}),
  };
  const kind = fields.oneOf('kind', ['delay', 'status', 'abort', 'not-json', 'silent', 'half-saved'] as const);
  if (kind === 'delay') return { ...where, kind, ms: fields.whole('ms', { min: 0, max: 120_000 }) };
  if (kind === 'status') return { ...where, kind, status: fields.whole('status', { min: 200, max: 599 }) };
  return { ...where, kind };
}
