/*
 * Picks the profile that fits the connected printer, letting the default stored for the scope
 * decide between several.
 */
import type { ImmediateLabelContext, LabelPrintScope, PrinterProfile } from '../../../contract/label-print';
import { isRecord } from '../../core/json-record';
import { readJson } from '../../core/storage';
import { isKindProfile, isPhonePrinter, isSameAddress } from '../phone-port/phone';
import type { PrinterConnectionState } from '../services';
import { defaultPrinterKey } from '../workbench-state/stored';

const unreadable = '默认打印机资料无效';

function defaultProfileId(scope: LabelPrintScope): unknown {
  const record = readJson(defaultPrinterKey(scope));
  if (record === null) return null;
  // No record means no default, but one of another shape or version throws, so chooseProfile fails
  // instead of picking by itself.
  if (!isRecord(record) || record.version !== 1) throw new Error(unreadable);
  return record.profile_id;
}

/** The settings of the connected printer; null when there are none, or several and nobody has chosen. */
export function chooseProfile(
  { scope, profiles }: Pick<ImmediateLabelContext, 'scope' | 'profiles'>,
  { address = '' }: PrinterConnectionState,
): PrinterProfile | null {
  const defaultId = defaultProfileId(scope);
  const fitting = profiles.filter(
    (profile) =>
      profile.can_print && isPhonePrinter(profile, scope) && isSameAddress(profile.bluetooth_address, address),
  );
  const [only, another] = fitting.filter((profile) => !isKindProfile(profile));
  // The default wins if it fits, even as a kind profile. Otherwise a lone profile that isn't one
  // is taken: with 7 and 9 fitting, default 9 gives 9, and no default gives null.
  return fitting.find(({ id }) => id === defaultId) ?? (another ? null : (only ?? null));
}
