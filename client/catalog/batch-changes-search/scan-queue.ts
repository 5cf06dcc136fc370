/** The codes that a camera sees again and again: each is looked up once, two at a time. */

export interface BatchScanJob {
  readonly code: string;
  isCurrent(): boolean;
  /** Only of the code that was read last is the result shown. */
  isLatest(): boolean;
}

interface ScanQueue {
  /** Of one picture: at most one of them is looked up. */
  take(codes: readonly string[], isCurrent: () => boolean): void;
}

interface ScanQueueOptions {
  isBarcode(code: string): boolean;
  recognized(code: string): void;
  /** Too many codes wait for their products. */
  full(): void;
  lookUp(job: BatchScanJob): Promise<void>;
  now?(): number;
}

const repeatMs = 1000;
const mostPending = 50;
const mostRemembered = 200;
const mostAtOnce = 2;

export function createScanQueue({
  isBarcode,
  recognized,
  full,
  lookUp,
  now = () => performance.now(),
}: ScanQueueOptions): ScanQueue {
  const waiting: BatchScanJob[] = [];
  const pending = new Set<string>();
  const takenAt = new Map<string, number>();
  let running = 0;
  let latest: BatchScanJob | null = null;

  const pump = (): void => {
    while (running < mostAtOnce) {
      const job = waiting.shift();
      if (!job) return;
      if (!job.isCurrent()) {
        pending.delete(job.code);
        continue;
      }
      running += 1;
      void lookUp(job).finally(() => {
        running -= 1;
        pending.delete(job.code);
        pump();
      });
    }
  };

  return {
    take(codes, isCurrent) {
      const code = codes.map((each) => each.trim()).find(isBarcode);
      if (!code || pending.has(code) || now() - (takenAt.get(code) ?? Number.NEGATIVE_INFINITY) < repeatMs) return;
      if (pending.size >= mostPending) {
        full();
        return;
      }
      takenAt.delete(code);
      takenAt.set(code, now());
      const [oldest] = takenAt.keys();
      if (takenAt.size > mostRemembered && oldest !== undefined) takenAt.delete(oldest);
      pending.add(code);
      recognized(code);
      const job: BatchScanJob = { code, isCurrent, isLatest: () => job === latest };
      latest = job;
      waiting.push(job);
      pump();
    },
  };
}
