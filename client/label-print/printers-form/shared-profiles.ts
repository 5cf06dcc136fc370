import type { PrinterProfile, ProfileDraft } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { canonicalJson } from '../../core/offline/lease-signature';
import { errorStatus } from '../../core/requests/error';
import { renderProfiles, selectProfile, takeProfiles } from '../workbench-printer/profile-choice';
import { callLabelPrintApi } from '../workbench-state/api';
import { page } from '../workbench-state/page';

/** Profiles belong to the whole shop: every device that prints changes them, at least by its default template. */

const changedElsewhere = '这台打印机的设置刚在别处改过，现在显示的是新的设置，请核对后再保存。';

export async function readProfile(id: Id): Promise<PrinterProfile | undefined> {
  takeProfiles((await callLabelPrintApi('profiles')).profiles);
  return page.profiles.find((profile) => profile.id === id);
}

export const saveProfile = (profile: ProfileDraft, expected_version: string | null): Promise<PrinterProfile> =>
  callLabelPrintApi('save_profile', { profile, expected_version });

/** The next labels are printed with it. */
export function adoptProfile(saved: PrinterProfile): void {
  const { temporaryTemplate } = page;
  page.profiles = [...page.profiles.filter(({ id }) => id !== saved.id), saved];
  renderProfiles();
  selectProfile(saved.id);
  page.temporaryTemplate = temporaryTemplate;
}

/** What no template decides. */
const printerItself = ({ target_device_id, queue_name, protocol, bluetooth_address, paper }: PrinterProfile): string =>
  canonicalJson([target_device_id, queue_name, protocol, bluetooth_address, paper.dpi]);

/** Over what other devices' templates have made of it meanwhile, but not over what somebody has set there. */
export async function saveOver(before: PrinterProfile | null, draft: ProfileDraft): Promise<PrinterProfile> {
  try {
    return await saveProfile(draft, before?.version ?? null);
  } catch (error) {
    const stored = errorStatus(error) === 409 ? await readProfile(draft.id) : undefined;
    if (!stored) throw error;
    if (!before || printerItself(stored) === printerItself(before)) return saveProfile(draft, stored.version);
    adoptProfile(stored);
    throw new Error(changedElsewhere);
  }
}
