import type { ProductSaveJob } from './job';
import type { SaveJobStore } from './services';

/** The operations of the phone's store, as they reach it. */
export type StoreOperation = keyof SaveJobStore;
type Around = <Result>(operation: StoreOperation, run: () => Result) => Promise<Result>;

/** Jobs as text, by their id, like the phone app keeps them. They outlive the page that wrote them. */
export type StoredJobs = Map<string, string>;

export const jobsIn = (stored: StoredJobs): ProductSaveJob[] => [...stored.values()].map((text) => JSON.parse(text));

/** `around` may delay an operation, or refuse it. */
export function storeOf(stored: StoredJobs, around: Around = async (_operation, run) => run()): SaveJobStore {
  const read = (id: string): ProductSaveJob | null => JSON.parse(stored.get(id) ?? 'null');
  const change = (id: string, changes: Partial<ProductSaveJob>): ProductSaveJob => {
    const job = read(id);
    if (!job) throw new Error('这项保存已不在手机上');
    stored.set(id, JSON.stringify({ ...job, ...changes }));
    return { ...job, ...changes };
  };
  return {
    list: (identity) => around('list', () => jobsIn(stored).filter((job) => job.identity === identity)),
    read: (_identity, id) => around('read', () => read(id)),
    put: (job) =>
      around('put', () => {
        const earlier = read(job.id);
        if (earlier && earlier.state !== 'editing') throw new Error('这项保存已经在手机上');
        stored.set(job.id, JSON.stringify(job));
        return structuredClone(job);
      }),
    transition: (_identity, id, allowed, state, error) =>
      around('transition', () => {
        const now = read(id)?.state;
        if (now && !allowed.includes(now)) throw new Error('保存状态已变化，请重新核对');
        return change(id, { state, error });
      }),
    checkpoint: (_identity, id, progress) => around('checkpoint', () => change(id, { progress })),
    remove: (_identity, id) => around('remove', () => stored.delete(id)),
    discard: (_identity, id) => around('discard', () => stored.delete(id)),
  };
}
