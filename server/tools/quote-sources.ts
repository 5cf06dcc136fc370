import { setTimeout as wait } from 'node:timers/promises';
import type { PesoSource, YuanSource } from '../../contract/tools';
import { notReady } from '../requests/errors';

export type QuoteSource = PesoSource | YuanSource;

/** How a source answers from now on; a journey says it. */
interface SourceBehaviour {
  pauseMs: number;
  refuses: boolean;
  /** Missing in its answer wherever it stands; "" when it is whole. */
  leavesOut: string;
}

const well: SourceBehaviour = { pauseMs: 0, refuses: false, leavesOut: '' };

export class QuoteSources {
  private readonly behaviours = new Map<QuoteSource, SourceBehaviour>();

  behave(source: QuoteSource, behaviour: Partial<SourceBehaviour>): void {
    this.behaviours.set(source, { ...well, ...behaviour });
  }

  async read<Quote>(source: QuoteSource, quote: Quote): Promise<Quote> {
    const { pauseMs, refuses, leavesOut } = this.behaviours.get(source) ?? well;
    if (pauseMs > 0) await wait(pauseMs);
    if (refuses) throw notReady('汇率来源暂时没有回答，请稍后再试。', 502);
    if (!leavesOut) return quote;
    return JSON.parse(JSON.stringify(quote, (name, value: unknown) => (name === leavesOut ? undefined : value)));
  }
}
