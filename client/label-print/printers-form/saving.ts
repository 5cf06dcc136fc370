/*
 * Saves the printer form as a profile and makes it the chosen one. Within one page task the form
 * is checked, a draft is gathered from the fields and the page's layout, and saveOver sends it.
 * Only when that has succeeded is a first default printer set, the list drawn again and the focus
 * moved. The id of a new printer is kept between attempts and given up after a successful save.
 */
import type { ProfileDraft } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { randomHex } from '../../core/bytes';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { defaultPrinterId, keepDefaultPrinter } from '../workbench-printer/default-printer';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { runPageTask } from '../workbench-state/tasks';
import { formTexts, textIn } from './form';
import { fontsIn, paperIn } from './form-checks';
import { formWays } from './form-ways';
import { adoptProfile, saveOver } from './shared-profiles';
import { compileProfileLayout } from './template-profile';
import { focusPrinter } from './views';

/** Of the printer that is being added: when an answer is lost and it is saved again, it stays one printer. */
let newId: Id = '';

export function beginNewProfile(): void {
  newId = `printer-${randomHex()}`;
}

/** Where the labels come out: of the phone's own printer, or of one of the shop's computers. */
function outputInForm(): Omit<ProfileDraft, 'id' | 'paper' | 'fonts' | 'design_layout'> {
  const target_device_id = textIn('lpTarget');
  const target = page.targets.find(({ id }) => id === target_device_id);
  // A target that isn't in the list comes this way too, because its kind is undefined;
  // requireOutput is the check that refuses such a form.
  if (target?.target_kind !== 'ANDROID_BLUETOOTH') {
    const queue_name = textIn('lpQueue');
    return {
      target_kind: 'WINDOWS_QUEUE',
      target_device_id,
      queue_name,
      protocol: 'WINDOWS_GDI',
      bluetooth_address: '',
    };
  }
  const protocol = textIn('lpProtocol') as ProfileDraft['protocol'];
  const bluetooth_address = textIn('lpAddress');
  return { target_kind: target.target_kind, target_device_id, queue_name: '', protocol, bluetooth_address };
}

function draftInForm(): ProfileDraft {
  const { profile, designLayout } = page;
  // A form can be saved with no profile chosen and no id begun; without this the draft would go
  // out with an empty id.
  if (!profile && !newId) beginNewProfile();
  const texts = formTexts();
  return {
    id: profile?.id ?? newId,
    ...outputInForm(),
    paper: paperIn(texts),
    fonts: fontsIn(texts),
    ...(designLayout && { design_layout: compileProfileLayout(designLayout) }),
  };
}

async function savePrinterProfile(): Promise<void> {
  // Throws at a wrong field, so nothing is sent from a form that fails its check.
  formWays.check();
  const saved = await saveOver(page.profile, draftInForm());
  // Reached only when saveOver has returned. After a failure the id stays for the next attempt;
  // after a success the next new printer needs another one.
  newId = '';
  adoptProfile(saved);
  services.showPrinterHome();
  // A profile can be stored and still be unable to print; its reason is then shown as an error
  // instead of the success message.
  setStatus(saved.can_print ? '打印设置已保存。' : saved.blocked_reason, !saved.can_print);
}

/** The first printer that a device prints with is its default until somebody chooses another one. */
function chooseFirstDefault(): void {
  if (page.profile?.can_print && !defaultPrinterId()) keepDefaultPrinter(page.profile.id);
}

export async function saveForm(): Promise<void> {
  // Stays false when savePrinterProfile throws, so the steps after the task don't run for a form
  // that wasn't saved.
  let isSaved = false;
  await runPageTask(async () => {
    await savePrinterProfile();
    isSaved = true;
  });
  if (!isSaved) return;
  // The profile is stored by now. A failure to keep the default is therefore only reported, and
  // the list is still drawn with the saved printer.
  try {
    chooseFirstDefault();
  } catch (error) {
    setStatus(errorMessage(error), true);
  }
  services.renderPrinterList();
  focusPrinter(page.profile?.id);
}
