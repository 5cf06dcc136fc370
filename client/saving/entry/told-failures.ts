import type { Id } from '../../../contract/values';
import { services } from '../../core/services';
import type { ProductSaveJob } from '../queue/job';

/** What was said of saves that didn't get through, by their ids: it goes as soon as it is no longer true. */
const told = new Map<Id, string>();

export function tellFailed({ id }: Pick<ProductSaveJob, 'id'>, text: string): void {
  told.set(id, text);
  services.notice(text, true);
}

/** What is being put right has been found. */
const stopped: readonly string[] = ['failed', 'unknown'];

export function takeBackSettled(jobs: readonly ProductSaveJob[]): void {
  for (const [id, text] of told) {
    if (jobs.some((job) => job.id === id && stopped.includes(job.state))) continue;
    told.delete(id);
    window.VarnoSaveResultNotices?.dismiss(text);
  }
}
