import { availableParallelism, freemem, loadavg, totalmem } from 'node:os';
import type { EditorStage, ServerTiming } from '../../contract/editor';
import packageRecord from '../../package.json' with { type: 'json' };

const tenths = (ms: number): number => Math.round(ms * 10) / 10;

/** How busy this computer is. Windows tells no load. */
function hostLoad(): ServerTiming['host_load'] {
  const [lastMinute = 0] = loadavg();
  const cpu = Math.min(100, (100 * lastMinute) / availableParallelism());
  return {
    ...(lastMinute > 0 && { cpu_percent: tenths(cpu) }),
    available_mb: Math.round(freemem() / 2 ** 20),
    memory_percent: tenths(100 * (1 - freemem() / totalmem())),
  };
}

/** Where the time goes when a product is read, for whoever wonders why it opens slowly. */
export class ReadTimes {
  readonly #start = performance.now();
  readonly #stages: { [stage in EditorStage]?: number } = {};

  measure<Result>(stage: EditorStage, read: () => Result): Result {
    const begun = performance.now();
    const result = read();
    this.#stages[stage] = tenths(performance.now() - begun);
    return result;
  }

  report(): ServerTiming {
    return {
      node_version: packageRecord.version,
      node_handler_ms: tenths(performance.now() - this.#start),
      editor_stages: this.#stages,
      host_load: hostLoad(),
    };
  }
}
