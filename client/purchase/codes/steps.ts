/*
 * Carries out what is pressed in the catalogue dialog, from downloading a table to filling its
 * codes into products. A press finds its provider in the list loaded last, runs one of the acts
 * under the busy flag, tells the outcome and loads the list again. Download leads on to binding,
 * binding to matching, and matching repeats one request until the job stops running. Between these
 * steps the run's pause flag is looked at, so a pause leaves finished steps as they are.
 */
import type {
  CatalogJob,
  CatalogJobReply,
  CatalogProvider,
  CatalogRefresh,
  CatalogSources,
} from '../../../contract/suppliers';
import { html, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { count } from '../../ui/numbers/amounts';
import { detailsBlock, providerCard } from './cards';
import { catalogDialog, setBusy, tellCatalogs } from './dialog';
import { type CatalogRun, catalogs, isCurrentRun, readSources, requireCurrentRun, sendAction } from './run';

/** What the dialog does. The database does the work, a few products at each request; whoever closes the page goes on later. */

const atOnce = 20;
const canResume = '已经填写的会保留，可以再试一次。';

/**
 * Ends the message with one full stop, so that another sentence can follow: both "失败" and "失败！"
 * become "失败。".
 */
const sentenceOf = (error: unknown): string => errorMessage(error).replace(/[。！]?$/, '。');

/**
 * The list as last accepted by `loadSources`. `pressProvider` looks up ids here, so an id that has
 * gone from the list does nothing.
 */
let providers: CatalogProvider[] = [];

export async function loadSources(run: CatalogRun): Promise<void> {
  // Loads of one run can overlap. If the first takes token 1 and the second token 2, a late answer
  // to the first finds 2 on the run and is dropped before it can overwrite the newer list.
  run.loadToken += 1;
  const token = run.loadToken;
  const reply = await readSources<CatalogSources>(run);
  if (token !== run.loadToken) return;
  if (!Array.isArray(reply.providers)) throw new Error('供应商列表没有读完整，请再试一次。');
  // Kept on the run because `pressProvider` refuses every act without it. A reply that lacks the
  // number counts as no, since undefined >= 1 is false.
  run.preserveProductTime = reply.preserve_product_time >= 1;
  providers = reply.providers;
  setHtml(
    catalogDialog().list,
    html`${!run.preserveProductTime && html`<p class="bad">请先更新数据库主机，才能自动匹配并保留商品原来的保存时间。</p>`}
      ${providers.map((provider) => providerCard(provider, run))}
      ${providers.length === 0 && html`<p class="blank"><b>还没有可以下载的码表</b></p>`}`,
  );
}

type Act = (run: CatalogRun, provider: CatalogProvider) => Promise<string>;

/** Each answers what it has come to. */
const acts: Record<string, Act> = {
  download: async (run, provider) => {
    tellCatalogs(`正在下载 ${provider.name} 的码表…`);
    await sendAction(run, { catalog_action: 'download', provider_id: provider.id });
    return run.pauseRequested ? '已暂停。码表已下载，还没有匹配商品。' : bindAndMatch(run, provider);
  },
  match: bindAndMatch,
  // The state is set to running in a copy, because `continueJob` sends nothing for a job in
  // another state. A provider without a job answers with an empty text.
  resume: (run, { job }) => (job ? continueJob(run, { ...job, state: 'running' }) : Promise.resolve('')),
};

export async function pressProvider(run: CatalogRun, providerId: string, name: string): Promise<void> {
  const provider = providers.find(({ id }) => id === providerId);
  const act = acts[name];
  if (!provider || !act || catalogs.isBusy || !run.preserveProductTime) return;
  // Set before the first await, so a second press finds the dialog busy and is turned away.
  setBusy(run, true);
  let outcome: [text: string, isFailure: boolean];
  try {
    outcome = [await act(run, provider), false];
  } catch (error) {
    // A failed resume tells the bare error; after the other acts a sentence is added that what was
    // filled in stays and can be tried again.
    outcome = [name === 'resume' ? errorMessage(error) : `${sentenceOf(error)}${canResume}`, true];
  }
  setBusy(run, false);
  tellCatalogs(...outcome);
  // The act may have outlived its run, and then there is no list of this run left to renew.
  if (!isCurrentRun(run)) return;
  try {
    await loadSources(run);
  } catch (error) {
    tellCatalogs(errorMessage(error), true);
  }
}

async function bindAndMatch(run: CatalogRun, { id: provider_id }: CatalogProvider): Promise<string> {
  tellCatalogs('正在绑定供应商…');
  const { resource, source, id, code } = run.target ?? {};
  // Sent as a whole or not at all: if one of the four parts is missing or empty, the request says
  // null.
  const target = resource && source && id && code ? { resource, source, id, code } : null;
  await sendAction(run, { catalog_action: 'bind', provider_id, target });
  if (run.pauseRequested) return '已暂停。供应商已绑定，还没有匹配商品。';
  tellCatalogs('正在核对本数据库已有的EAN…');
  return continueJob(run, await sendAction<CatalogJobReply>(run, { catalog_action: 'start', provider_id }));
}

async function continueJob(run: CatalogRun, begun: CatalogJob): Promise<string> {
  let job = begun;
  while (job.state === 'running') {
    const { processed, changed } = job;
    // Checked before the next request, so the progress told here is that of the last reply. If
    // each request does its full 20, a job of 45 takes three, with a chance to pause before each.
    if (run.pauseRequested) return `已暂停，完成 ${progressOf(job)} 件。点“继续匹配”接着做。`;
    // Whatever was processed but not changed counts as left alone: 20 processed and 15 changed
    // give 5.
    tellCatalogs(`正在匹配 ${progressOf(job)} 件，已填写 ${count(changed)}，保留原样 ${count(processed - changed)}`);
    job = await sendAction<CatalogJobReply>(run, { catalog_action: 'continue', job_id: job.id, limit: atOnce });
  }
  // What the editor has read of suppliers is out of date.
  window.VarnoProductEditorContext?.invalidate();
  // The loop also ends when a reply itself says paused. Its message then stands in for the
  // summary.
  if (job.state === 'paused') return `${job.message}完成 ${progressOf(job)} 件。`;
  const summary = summaryOf(job);
  tellCatalogs(summary);
  catalogDialog().list.insertAdjacentHTML('afterbegin', html`${detailsBlock(job)}`.text);
  await window.VarnoSupplierDirectory?.refreshCatalogSuppliers();
  // The dialog may have been closed or opened anew while the directory was being read.
  requireCurrentRun(run);
  return summary;
}

const progressOf = ({ processed, total }: CatalogJob): string => `${count(processed)} / ${count(total)}`;

function summaryOf({ total, changed, unchanged, skipped, ...job }: CatalogJob): string {
  const filled = `匹配完成，共 ${count(total)} 件：已填写 ${count(changed)}`;
  const summary = `${filled}，原资料相同 ${count(unchanged)}，已有其他货号 ${count(skipped)}。`;
  const { packaging_count = 0, pending_review_count = 0 } = job;
  // A job without a version gets the short summary, as undefined >= 2 is false. The two counts
  // default to 0 for replies that leave them out.
  return job.catalog_schema_version >= 2
    ? `${summary}另有 ${count(packaging_count)} 件待选包装，${count(pending_review_count)} 件待核对。`
    : summary;
}

export async function refreshSources(run: CatalogRun): Promise<void> {
  if (catalogs.isBusy) return;
  setBusy(run, true, false);
  tellCatalogs('正在更新供应商列表…');
  try {
    const { has_updates } = await sendAction<CatalogRefresh>(run, { catalog_action: 'refresh' });
    await loadSources(run);
    tellCatalogs(has_updates ? '供应商列表已更新，有新的码表可以下载。' : '供应商列表已更新。');
  } catch (error) {
    // Covers a failure of the refresh as well as of the load after it, and stays silent once the
    // run is over.
    if (isCurrentRun(run)) tellCatalogs(`${sentenceOf(error)}列表保持原样。`, true);
  }
  setBusy(run, false);
}
