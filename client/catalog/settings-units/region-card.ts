/*
 * Shows which region's rule the unit prices on labels follow, and saves another choice. Reading
 * and saving both go through `run`, which locks the buttons, waits for the request and shows the
 * region from the answer, not the one clicked. The counter `runs` is shared by both, so an older
 * run neither draws over a newer one nor unlocks its buttons. A failed reading gets a line made by
 * `showUnreadLine`, with `readLabelRegion` handed to it.
 */
import { type LabelRegion, type LabelRegionChoice, labelRegionPath } from '../../../contract/label-print';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { isInDoubt, reasonOf } from '../../core/requests/refusals';
import { services } from '../../core/services';
import { untilConnected } from '../../core/sessions/finding-shop';
import { databaseStorePrefix } from '../../core/sessions/request-paths';
import { showUnreadLine } from '../../ui/look/unread';
import { mayChangeCatalogue } from '../settings-changes/may-change';
import { settingsScope } from '../settings-changes/scope';
import { sendChange } from '../settings-changes/send';

/** Whose rule the unit prices on labels follow: "por kg", or small packs by the hundred. */

const explanations: Readonly<Record<LabelRegion, string>> = {
  CABA: '单位价格：小包装按 100 g、100 mL，其他按 kg、L 计算。',
  NACIONAL: '单位价格按 kg、L 计算。',
};
const notChosen = `还没有选择，价签先按全国规定：${explanations.NACIONAL}`;

const buttons = (): NodeListOf<HTMLButtonElement> => document.querySelectorAll('#labelRegionChoice > button');

function tell(text: string): void {
  const status = $('#labelRegionStatus');
  if (status) status.textContent = text;
}

function lock(isLocked: boolean): void {
  for (const button of buttons()) button.disabled = isLocked;
}

/**
 * With a null region no button matches, so none is pressed and the line says that nothing is
 * chosen yet.
 */
function show({ region }: LabelRegionChoice): void {
  for (const button of buttons()) button.ariaPressed = String(button.dataset.labelRegion === region);
  tell(region ? explanations[region] : notChosen);
}

function regionPath(): string {
  const store = databaseStorePrefix + String(services.catalogFoundationResource()?.id ?? '');
  // The store is encoded because its prefix has a colon: id 7 gives `database%3A7`.
  return `${labelRegionPath}${encodeURIComponent(store)}/label-region`;
}

let runs = 0;

/** What was chosen before stays chosen when it fails. */
async function run(request: () => Promise<LabelRegionChoice>, failure: string): Promise<void> {
  runs += 1;
  // Two checks, because a switch of database alone makes the answer outdated but starts no new
  // run. The answer is then not shown, yet this run still has to settle the lock.
  const isNewest = holdCurrent(() => runs);
  const isCurrent = holdCurrent(settingsScope, () => runs);
  lock(true);
  try {
    const choice = await request();
    if (isCurrent()) show(choice);
  } catch (error) {
    // An error in doubt is told in its own words, since the text of `failure` would claim that
    // nothing was saved.
    if (isCurrent()) tell(isInDoubt(error) ? errorMessage(error) : `${failure}：${reasonOf(error)}。`);
  }
  // The right to change is asked for at the end, so a user who may only look keeps locked buttons.
  if (isNewest()) lock(!mayChangeCatalogue());
}

async function requestLabelRegion(): Promise<LabelRegionChoice> {
  // The path is built after this wait, so it names the database that is open by then.
  await untilConnected();
  return services.api(regionPath(), { preserveDatabaseSessionOnForbidden: true });
}

export async function readLabelRegion(): Promise<void> {
  const unread = '价签适用地区没有读取成功';
  let failure: unknown;
  const request = () =>
    requestLabelRegion().catch((error: unknown) => {
      // Kept aside because `run` tells the error and doesn't pass it on.
      failure = error;
      throw error;
    });
  await run(request, unread);
  const status = $('#labelRegionStatus');
  // The text shows whether `run` told this failure. After a success, or when the answer was
  // outdated, it starts otherwise and is left alone.
  if (status?.textContent?.startsWith(unread)) showUnreadLine(status, unread, failure, readLabelRegion);
}

export function startLabelRegion(): void {
  $('#labelRegionChoice')?.addEventListener('click', ({ target }) => {
    const region = target instanceof HTMLElement ? target.dataset.labelRegion : undefined;
    // A click between the buttons has no region and is ignored.
    if (region) void run(() => sendChange('PUT', regionPath(), { region }), '没有保存');
  });
}
