import type { SetupFinish, SetupJob, TillsLeft } from '../../../contract/store-host';
import { removeStored, writeText } from '../../core/storage';
import { actionButton, paragraph } from './actions';
import { returnToSetupChoices } from './choices';
import { flowTitle } from './flow-titles';
import { departure, openScreen, page, part } from './page';
import { createSetupProgress, type ShowProgress } from './progress';
import { readStatus, SetupError, setupRequest } from './requests';
import { showPresentShop, stockShelves } from './shelves';

const pollMs = 500;

const jobPath = ({ id }: SetupJob, step = ''): string => `jobs/${encodeURIComponent(id)}${step}`;
const readJob = (job: SetupJob): Promise<SetupJob> => setupRequest(jobPath(job));

/** Only what waits to be finished can still be given up. */
function offerNextStep({ state }: SetupJob): void {
  part('resume-job').hidden = state !== 'ready' && state !== 'completed';
  part('abandon-job').hidden = state !== 'ready';
}

/** The screen of a job; answers how its progress is shown. */
export function showSetupJob(job: SetupJob): ShowProgress {
  page.activeJob = job;
  stockShelves(0);
  openScreen('flow');
  part('flow-title').textContent = flowTitle(job.mode);
  part<HTMLButtonElement>('back').disabled = true;
  const content = part('flow-content');
  content.replaceChildren();
  const update = createSetupProgress(content);
  const resume = actionButton('继续配置', async () => followSetupJob(await readJob(job), update), true);
  resume.id = 'resume-job';
  const abandon = actionButton('放弃此次配置', () => abandonJob(job));
  abandon.id = 'abandon-job';
  content.append(resume, abandon, paragraph('配置在这台电脑上进行，关闭此页面不会中断；请不要关闭电脑。', 'note'));
  offerNextStep(job);
  return update;
}

async function abandonJob(job: SetupJob): Promise<void> {
  await setupRequest(jobPath(job, '/abandon'), {});
  page.activeJob = null;
  page.busy = false;
  showPresentShop();
  returnToSetupChoices();
}

const tillsNote = 'tills-left';
const isTold = (): boolean => part('flow-content').querySelector(`.${tillsNote}`) !== null;

/** Whose tills stay behind decides with "继续配置": afterwards nobody could bring their sales over. */
function tellOfTills({ present_shop, as_new_shop }: TillsLeft): void {
  // Nothing goes on until then.
  for (const progress of part('flow-content').querySelectorAll<HTMLElement>('.progress')) progress.hidden = true;
  const notes = [
    '备份已读取，还没有启用。请先看清下面的说明，再决定是否继续。',
    as_new_shop &&
      '这份备份没有写明是哪家店，或者那家店不在您名下，所以会作为一家新的商店导入。原来的收银机和手机要重新连接；还没有入账的收银、还没有上传的改价，都留在原来的数据库里。',
    present_shop &&
      `这台电脑现在用的是“${present_shop}”，继续后改用备份里的商店。“${present_shop}”的收银机会看到提示，不能再收款；还没有入账的收银留在原来的数据库里。`,
  ];
  for (const note of notes) if (note) part('resume-job').before(paragraph(note, tillsNote));
}

/** Stays with a job until it has ended, and takes its database over. */
export async function followSetupJob(started: SetupJob, update: ShowProgress): Promise<void> {
  for (let job = started; ; job = await readJob(job)) {
    page.activeJob = job;
    update(job.message, job.processed, job.total);
    const isBuilt = job.state === 'ready' || job.state === 'completed';
    if (isBuilt || job.total) stockShelves(isBuilt ? 1 : job.processed / (job.total ?? 1));
    offerNextStep(job);
    if (job.state === 'failed' || job.state === 'cancelled') {
      page.activeJob = null;
      showPresentShop();
      // Its progress would go on saying that something is being built.
      part('flow-content').replaceChildren();
      throw new SetupError(job.error || '本次配置已停止，可以返回重新选择。');
    }
    if (isBuilt && job.tills_left && !isTold()) return tellOfTills(job.tills_left);
    if (isBuilt) {
      const finish = await setupRequest<SetupFinish>(jobPath(job, '/finish'), {});
      page.activeJob = null;
      return finishDatabaseSetup(finish);
    }
    await new Promise((resolve) => setTimeout(resolve, pollMs));
  }
}

/** The reply to a start may be lost, or another page may have been quicker: the computer's job is the one to follow. */
export async function startSetupJob(start: () => Promise<SetupJob>): Promise<void> {
  let job: SetupJob;
  try {
    job = await start();
  } catch (error) {
    const status = await readStatus().catch(() => null);
    if (!status?.active_job) throw error;
    job = status.active_job;
  }
  await followSetupJob(job, showSetupJob(job));
}

/** The main page opens with the new database; it is this very computer's. */
export function finishDatabaseSetup({ adopt, resource_id, next_url }: SetupFinish): void {
  if (adopt) {
    writeText('lumatraSelectedDatabaseResource', resource_id);
    writeText('varno-database-connection-mode', 'lan');
    removeStored('lumatraInquiryStore');
  }
  departure.open(next_url || '/app');
}
