/*
 * Keeps the jobs of each identity as one list in one record. A change reads the list, replaces a
 * single job and writes the whole list back. A job enters as queued; after that its state moves
 * only through transitionJob, or through saveJob when it stands at editing.
 */
import { readRecord, writeRecord } from './records';

/** Product saves that outlive the page. The page owns what is in a job; the store guards its state. */
interface SaveJob {
  id: string;
  state: string;
  error: string;
  progress: object;
  [field: string]: unknown;
}

const nameOf = (identity: string): string => `jobs:${identity}`;
const jobsOf = (identity: string): SaveJob[] => readRecord<SaveJob[]>(nameOf(identity), []);

/**
 * A known id keeps its place in the list, a new one goes to the end.
 */
function store(identity: string, job: SaveJob): SaveJob {
  const jobs = jobsOf(identity);
  const place = jobs.findIndex(({ id }) => id === job.id);
  if (place < 0) jobs.push(job);
  else jobs[place] = job;
  writeRecord(nameOf(identity), jobs);
  return job;
}

function theJob(identity: string, id: string): SaveJob {
  const job = jobsOf(identity).find((stored) => stored.id === id);
  if (!job) throw new Error('这项保存已不在手机上');
  return job;
}

/** The same id comes again when the user corrects a job that has failed; otherwise it is the same save. */
export function saveJob(identity: string, text: string): SaveJob {
  const job: Partial<SaveJob> & { id: string } = JSON.parse(text);
  const earlier = jobsOf(identity).find(({ id }) => id === job.id);
  if (earlier && earlier.state !== 'editing') throw new Error('这项保存已经在手机上');
  // The page's fields come first, so that a state, error or progress sent along can't outlast the
  // fresh start.
  return store(identity, { ...job, state: 'queued', error: '', progress: {} });
}

export const listJobs = (identity: string): object => ({ jobs: jobsOf(identity) });

/**
 * A job that is gone gives an empty object here, where theJob throws.
 */
export const readJob = (identity: string, id: string): object => jobsOf(identity).find((job) => job.id === id) ?? {};

export function transitionJob(identity: string, id: string, allowed: string, state: string, error: string): SaveJob {
  const job = theJob(identity, id);
  // The states are compared letter for letter, so the list must have no spaces after its commas.
  if (!allowed.split(',').includes(job.state)) throw new Error('保存状态已变化，请重新核对');
  return store(identity, { ...job, state, error });
}

/**
 * Progress is replaced as a whole, not merged; state and error stay.
 */
export function checkpointJob(identity: string, id: string, progress: string): SaveJob {
  return store(identity, { ...theJob(identity, id), progress: JSON.parse(progress) });
}

export function removeJob(identity: string, id: string): void {
  writeRecord(
    nameOf(identity),
    jobsOf(identity).filter((job) => job.id !== id),
  );
}
