import { setTimeout as wait } from 'node:timers/promises';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { type LanMode, lanModes } from './host/store-host';
import { hangUp } from './host/store-network';
import { type Fields, fieldsOf } from './requests/input';
import type { ServedBy, Shop } from './shop';

/** What goes wrong with the requests to a path, as a journey ordered it. */
export type Fault = {
  /** A regular expression for the path without its query. */
  path: string;
  method?: string;
  /** Both listeners when absent. */
  on?: ServedBy;
  /** Every time when absent. */
  times?: number;
} & (
  | { kind: 'delay'; ms: number }
  | { kind: 'status'; status: number }
  /** `silent`: the work is done, and its answer never goes out. */
  | { kind: 'abort' | 'not-json' | 'silent' }
);

export interface HostSwitch {
  /** How the store's computer answers on the store's network. */
  lan?: LanMode;
  /** Whether the server reaches it. */
  online?: boolean;
  /** Whether the store's database answers on its own computer. */
  database?: boolean;
}

export const testPaths = { faults: '/__test/faults', host: '/__test/host' } as const;

interface OpenFault {
  fault: Fault;
  left: number;
}

/** For journeys only: a released server has neither these paths nor the hook. */
export class TestControls {
  private faults: OpenFault[] = [];
  private readonly silenced = new WeakSet<FastifyRequest>();

  constructor(private readonly shop: Shop) {}

  addTo(app: FastifyInstance): void {
    app.addHook('onRequest', async (request, reply) => {
      const fault = this.faultFor(request);
      if (fault?.kind === 'silent') this.silenced.add(request);
      else if (fault) await commit(fault, request, reply);
    });
    app.addHook('onSend', async (request) => {
      if (this.silenced.has(request)) await new Promise<never>(() => {});
    });
    app.post(testPaths.faults, (request, reply) => {
      const fault = readFault(fieldsOf(request.body));
      this.faults.push({ fault, left: fault.times ?? Number.POSITIVE_INFINITY });
      return reply.status(204).send();
    });
    app.delete(testPaths.faults, (_request, reply) => {
      this.faults = [];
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
  }

  private faultFor(request: FastifyRequest): Fault | undefined {
    const path = request.url.split('?', 1)[0] ?? '';
    if (path.startsWith('/__test/')) return undefined;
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

async function commit(
  fault: Exclude<Fault, { kind: 'silent' }>,
  request: FastifyRequest,
  reply: FastifyReply,
): Promise<unknown> {
  switch (fault.kind) {
    case 'delay':
      return wait(fault.ms);
    case 'status':
      return reply.status(fault.status).send({ detail: `测试错误 ${fault.status}` });
    case 'abort':
      return hangUp(request, reply);
    case 'not-json':
      return reply.type('text/html; charset=utf-8').send('<!doctype html><title>登录网络</title>');
  }
}

function readFault(fields: Fields): Fault {
  const where = {
    path: fields.text('path'),
    ...(fields.has('method') ? { method: fields.text('method') } : {}),
    ...(fields.has('on') ? { on: fields.oneOf('on', ['server', 'host'] as const) } : {}),
    ...(fields.has('times') ? { times: fields.whole('times', { min: 1 }) } : {}),
  };
  const kind = fields.oneOf('kind', ['delay', 'status', 'abort', 'not-json', 'silent'] as const);
  if (kind === 'delay') return { ...where, kind, ms: fields.whole('ms', { min: 0, max: 120_000 }) };
  if (kind === 'status') return { ...where, kind, status: fields.whole('status', { min: 200, max: 599 }) };
  return { ...where, kind };
}
