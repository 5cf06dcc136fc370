/*
 * Holds the payment policy for both kinds of till and draws an editor for the one in `platform`.
 * Opening the card runs load, which shows the phone's copy until the shop replies. show builds the
 * editor from `policy`, the editor's changes land in `chosen`, and save sends those together with
 * the version they were based on. After `policy` or `platform` changes, the editor agrees with
 * them only once show has run.
 */
import { cashierPaths, type PaymentPolicyChange } from '../../../contract/cashier';
import { fullPaymentOrder, type PaymentPolicy, type RegisterPlatform } from '../../../contract/checkout';
import type { PaymentMethodSetting, PaymentOrderEditor } from '../../checkout/services';
import { holdCurrent, readFor } from '../../core/current';
import { $, setOptionalTextContent } from '../../core/dom';
import { areaReady } from '../../core/later-areas';
import { errorMessage, isOutdated } from '../../core/requests/error';
import { services } from '../../core/services';
import type { RosterCopies } from '../../team/services';
import { setWorking } from '../../ui/working-button';
import { ChangeName, copiesReady, keepCopy, read, shownShop, write } from '../requests';
import { presentList } from './list';

/** Which ways to pay the tills offer, and in which order: phones and computers each have their own. */

const changes = new ChangeName();
/**
 * May come from the phone's copy, so having one doesn't mean that the shop can be reached.
 */
let policy: RosterCopies['payment'] | null = null;
let loads = 0;
let platform: RegisterPlatform = 'windows';
let editor: PaymentOrderEditor | null = null;
/**
 * What the editor holds now, saved or not; show sets it back to the policy.
 */
let chosen: PaymentMethodSetting[] = [];

const card = (): HTMLDetailsElement | null => $<HTMLDetailsElement>('#legacyPaymentSettings');
const saveKey = (): HTMLButtonElement | null => $<HTMLButtonElement>('#savePaymentChoice');
const tell = (text: string): void => setOptionalTextContent('paymentChoiceStatus', text);

async function load(): Promise<void> {
  loads += 1;
  const isNewest = holdCurrent(() => loads);
  // Cleared before show, so no old editor stays usable while the read runs.
  policy = null;
  show();
  tell('正在读取付款方式…');
  const before = platform;
  // The editor is the till's.
  const [copies, missing] = await Promise.all([copiesReady(), areaReady('checkout').then(() => '', errorMessage)]);
  if (!isNewest()) return;
  // Unless another kind of till has been chosen meanwhile.
  if (platform === before) platform = window.VarnoPaymentOrder?.platform() ?? platform;
  const readPolicy = (signal?: AbortSignal) => read<PaymentPolicy>(cashierPaths.paymentPolicy, signal);
  // The copy is drawn first, so there is something to look at while the request is out.
  const ask = () => {
    showCopy('');
    show();
    return copies?.settingRequest('payment', readPolicy) ?? readPolicy();
  };
  try {
    const latest = await readFor(services.teamPanelScope, ask, isNewest);
    if (!latest) return;
    policy = latest;
    tell(missing);
  } catch (error) {
    // With a copy the note gives this reason and the copy's own remark; without one, the error
    // itself is told.
    if (!showCopy('门店还没有答复。')) tell(errorMessage(error));
  }
  // Needed after success and failure alike, since showCopy only sets `policy` and the note.
  show();
}

/** False when the phone remembers nothing, as after a refusal. */
function showCopy(reason: string): boolean {
  const copies = window.VarnoTeamBackup;
  policy = copies?.cached('payment') ?? null;
  if (copies && policy) tell(reason + copies.copyNote('payment'));
  return policy !== null;
}

function show(): void {
  // Goes first, so that without a policy no earlier editor is left over.
  editor?.destroy();
  editor = null;
  for (const key of card()?.querySelectorAll<HTMLElement>('[data-payment-platform]') ?? []) {
    key.ariaPressed = String(key.dataset.paymentPlatform === platform);
  }
  const save = saveKey();
  // A fresh editor equals the policy, so there is nothing to save until onChange reports
  // something.
  if (save) save.disabled = true;
  if (policy) {
    const enabled = policy.platform_enabled[platform];
    // Every method stays in the list, switched on or off: an order of a, b, c with a and c enabled
    // gives a on, b off, c on.
    chosen = fullPaymentOrder(policy.platform_orders[platform]).map((code) => ({
      code,
      enabled: enabled.includes(code),
    }));
    editor =
      window.VarnoPaymentOrder?.editor({
        methods: chosen,
        canEdit: policy.can_edit,
        canSort: true,
        platform,
        isCurrent: holdCurrent(shownShop),
        onChange: (methods) => {
          chosen = methods;
          if (save) save.disabled = false;
        },
      }) ?? null;
  }
  $('#paymentChoice')?.replaceChildren(...(editor ? [editor.element] : []));
}

async function save(): Promise<void> {
  // The cashier list must have come from the shop too: while only copies are shown, nothing is
  // sent.
  const list = presentList();
  if (!policy || !list) return;
  const content = {
    platform,
    order: chosen.map(({ code }) => code),
    enabled: chosen.filter(({ enabled }) => enabled).map(({ code }) => code),
    expected_version: policy.platform_versions[platform],
  };
  const change: PaymentPolicyChange = { ...content, operation_id: changes.for(content) };
  // Kept to notice, once the reply is there, whether the choice was changed while saving.
  const sent = chosen;
  setWorking(saveKey(), true);
  try {
    const saved = await write<PaymentPolicy>('PUT', cashierPaths.paymentPolicy, change);
    policy = saved;
    keepCopy((copies) => copies.rememberSetting('payment', saved));
    changes.settle();
    setWorking(saveKey(), false);
    // show would rebuild the editor and drop the later choice. `policy` is already the new one, so
    // the next save carries the right version.
    if (chosen !== sent) return tell('刚才的选择已保存。之后又改了的，请再保存一次。');
    show();
    tell('已保存，下次结账时使用。');
  } catch (error) {
    changes.settle(error);
    setWorking(saveKey(), false);
    tell(isOutdated(error) ? await takeNews().catch(errorMessage) : errorMessage(error));
  }
}

/**
 * The newer policy replaces the choice that was refused, which is why the text asks to choose
 * again.
 */
async function takeNews(): Promise<string> {
  policy = await read<PaymentPolicy>(cashierPaths.paymentPolicy);
  show();
  return '付款方式刚刚在其他设备修改过，现在是最新的。请重新选择后保存。';
}

export function bindPaymentChoice(): void {
  card()?.addEventListener('toggle', () => card()?.open && void load());
  card()?.addEventListener('click', ({ target }) => {
    const key = target instanceof Element ? target.closest<HTMLElement>('[data-payment-platform]') : null;
    const wanted = key?.dataset.paymentPlatform;
    if (wanted !== 'android' && wanted !== 'windows') return;
    platform = wanted;
    // Without a policy the text stays, as it tells of the reading or its failure.
    if (policy) tell('');
    show();
  });
  saveKey()?.addEventListener('click', () => void save());
}
