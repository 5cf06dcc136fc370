/*
 * Connects the phone's built-in printer, finds or saves a profile for its address and keeps that
 * profile as the default. Calls for the same scope share one run of setUp, which goes through
 * connectBuiltin and then findProfile. After each wait a check asks whether the page still holds
 * and whether a choice or an unfinished job has turned up; if so, the run stops before it writes
 * the default. Null means that nothing was chosen, an error that the run was stopped or its result
 * couldn't be used.
 */
import type { LabelPrintScope, PrinterProfile } from '../../../contract/label-print';
import { randomHex } from '../../core/bytes';
import type { PrinterState } from '../../core/host/bridges';
import { keepText } from '../../core/kept-texts';
import { readText } from '../../core/storage';
import { immediateCall } from '../phone-port/calls';
import { hasPhone, isKindProfile, isPrinterAddress, isSameAddress } from '../phone-port/phone';
import { callLabelPrintApi } from '../workbench-state/api';
import { holdPage } from '../workbench-state/context';
import { defaultPrinterKey, recoveryKey } from '../workbench-state/stored';
import { isBeingConnected } from './phases';

/** A handheld out of the box prints on its own printer: nobody has to set it up. */

const driver = 'sunmi_builtin_58';
const answerMs = 2000;
/**
 * Used twice, for the start call and again for the questions after it, so connecting may take
 * about 40 seconds in all.
 */
const connectingMs = 20_000;
const betweenQuestionsMs = 150;
const texts = {
  stopped: '打印准备已停止，请重试。',
  changed: '用户或商品数据库已改变，请重新加载',
  notPrintable: '内置打印配置未通过核对，请重新打开打印设置',
  notKept: '内置打印设置未保存，请检查本机存储',
};

type Check = () => void;

const isBuiltinReady = ({ phase, driver: present, bluetooth_address }: PrinterState): boolean =>
  phase === 'connected' && present === driver && isPrinterAddress(bluetooth_address);

async function connectBuiltin({ resource_id }: LabelPrintScope, check: Check): Promise<PrinterState | null> {
  const askState = () => immediateCall('label_connection_status', { resource_id }, undefined, answerMs);
  let state = await askState();
  check();
  // Another printer that is already connected is left alone: starting the built-in one is only for
  // a phone with no connection.
  if (!state.builtin_supported || (state.phase === 'connected' && state.driver !== driver)) return null;
  if (state.phase !== 'connected') {
    const start = { resource_id, default_kind: 'builtin', bluetooth_address: '' } as const;
    state = await immediateCall('label_start_builtin', start, undefined, connectingMs);
    check();
    // A start that answers "connected" skips the loop. Otherwise it asks about every 150 ms, at
    // most some 133 times in 20 seconds, and checks before each question too, so that a page that
    // has moved on asks nothing more.
    for (const since = performance.now(); isBeingConnected(state) && performance.now() - since < connectingMs; ) {
      await new Promise((waited) => setTimeout(waited, betweenQuestionsMs));
      check();
      state = await askState();
      check();
    }
  }
  // Being connected isn't enough: without a valid address no profile could be matched to the
  // printer.
  return isBuiltinReady(state) ? state : null;
}

/** The roll that these printers are sold with. */
const newProfile = ({ device_id }: LabelPrintScope, bluetooth_address: string) => ({
  id: `sunmi-builtin-${randomHex()}`,
  target_kind: 'ANDROID_BLUETOOTH' as const,
  target_device_id: device_id,
  queue_name: '',
  protocol: 'TSPL' as const,
  bluetooth_address,
  paper: {
    width_mm: 58,
    height_mm: 32,
    margin_mm: 0,
    dpi: 203,
    orientation: 'portrait' as const,
    detection: 'continuous' as const,
  },
  fonts: { name: 9, price: 20, specification: 7 },
});

async function createProfile(scope: LabelPrintScope, address: string): Promise<PrinterProfile> {
  const profile = await callLabelPrintApi('save_profile', {
    profile: newProfile(scope, address),
    expected_version: null,
  });
  const isAsked =
    profile.can_print &&
    profile.target_kind === 'ANDROID_BLUETOOTH' &&
    profile.target_device_id === scope.device_id &&
    isSameAddress(profile.bluetooth_address, address);
  // The default must not point to a profile that can't print or that names another device or
  // address, so the server's answer is compared with what was asked.
  if (!isAsked) throw new Error(texts.notPrintable);
  return profile;
}

/** Null when there is one too many: somebody has to say which. */
async function findProfile(
  scope: LabelPrintScope,
  profiles: readonly PrinterProfile[],
  address: string,
): Promise<PrinterProfile | null> {
  // Two names are enough, for a second match already means doubt. Profiles for a kind of label
  // don't count.
  const [known, another] = profiles.filter(
    (profile) =>
      profile.target_kind === 'ANDROID_BLUETOOTH' &&
      profile.target_device_id === scope.device_id &&
      isSameAddress(profile.bluetooth_address, address) &&
      !isKindProfile(profile),
  );
  if (!known) return createProfile(scope, address);
  // One printable match is taken. Two matches give null even if both can print, and a blocked one
  // isn't replaced by a new profile.
  return another || !known.can_print ? null : known;
}

/** Nobody has chosen a printer, and nothing waits for one. */
const isFree = (scope: LabelPrintScope): boolean =>
  document.visibilityState === 'visible' &&
  !readText(defaultPrinterKey(scope)) &&
  ['', 'null'].includes(readText(recoveryKey(scope)));

async function setUp(scope: LabelPrintScope, profiles: readonly PrinterProfile[]): Promise<PrinterProfile | null> {
  if (!hasPhone(scope) || !scope.can_print || !isFree(scope)) return null;
  const isCurrent = holdPage();
  const check = () => {
    if (!isCurrent() || !isFree(scope)) throw new Error(texts.stopped);
  };
  // A printer that doesn't answer is no reason to keep the others from printing.
  const state = await connectBuiltin(scope, check).catch(() => null);
  // The catch above also swallows an error from check itself. Asking again brings it back, so a
  // stopped run ends in an error and not in a null that looks like a missing printer.
  check();
  const profile = state && (await findProfile(scope, profiles, state.bluetooth_address));
  // Nothing is awaited between this check and keepText, so no choice made on this page can slip in
  // and be overwritten.
  check();
  if (!profile) return null;
  const record = JSON.stringify({ version: 1, profile_id: profile.id });
  // The profile is on the server by now even if this fails. The next run finds it by its address
  // and needn't save another.
  if (!keepText(defaultPrinterKey(scope), record)) throw new Error(texts.notKept);
  return profile;
}

let running: { scope: string; printer: Promise<PrinterProfile | null> } | null = null;

/** Makes the handheld's own printer the default where nobody has chosen another; its profile joins the given ones. */
export async function ensureBuiltinDefaultPrinter(
  scope: LabelPrintScope,
  profiles: PrinterProfile[],
): Promise<PrinterProfile | null> {
  const isCurrent = holdPage();
  const key = JSON.stringify(scope);
  // Scopes are compared by their text, so equal ones from different callers share a run. That run
  // searches the list of the caller who began it.
  if (running?.scope !== key) {
    const run = { scope: key, printer: setUp(scope, profiles) };
    running = run;
    const end = () => {
      // A run for another scope may have taken this place meanwhile, and the older one must not
      // clear it.
      if (running === run) running = null;
    };
    // Given for both outcomes, so a failed run also makes room for a new try and leaves no
    // unhandled rejection on this branch.
    run.printer.then(end, end);
  }
  const profile = await running.printer;
  // Each caller tests its own hold on the page: the shared run may have been begun by somebody
  // else.
  if (!isCurrent()) throw new Error(texts.changed);
  // Callers may bring lists of their own, so each adds the profile itself; the id keeps it from
  // entering a shared list twice.
  if (profile && !profiles.some(({ id }) => id === profile.id)) profiles.push(profile);
  return profile;
}
