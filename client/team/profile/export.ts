/*
 * Asks through the panel for a person's exportable fields and offers the answer as a JSON
 * download. The rule that picks the fields for the request is applied again to the reply, so a
 * value outside it doesn't reach the file.
 */
import type { PersonProfileRecord, ProfileExport } from '../../../contract/people';
import type { ProfilePanel } from './panel';
import { exportableFields } from './save-rules';

const fileName = '人员资料.json';
const addressLifeMs = 1000;

/** What the file says, under names that its reader knows. */
export function exportRecord(profile: PersonProfileRecord, reply: ProfileExport): object {
  // Drops a field that the reply leaves out; an empty text stays.
  const fields = exportableFields(profile).filter((field) => reply.fields[field] !== undefined);
  return {
    姓名: String(reply.display_name || profile.display_name),
    店内编号: String(reply.staff_number || profile.staff_number || ''),
    资料: Object.fromEntries(fields.map((field) => [profile.field_labels[field], String(reply.fields[field])])),
  };
}

export async function exportProfile(panel: ProfilePanel, profile: PersonProfileRecord): Promise<void> {
  const reply = await panel.ask<ProfileExport>('export', { fields: exportableFields(profile) });
  if (!panel.isLive()) return;
  const text = JSON.stringify(exportRecord(profile, reply), null, 2);
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([text], { type: 'application/json' }));
  link.download = fileName;
  link.click();
  // Until it is revoked the address holds the blob in memory; the delay gives the download time to
  // start.
  setTimeout(() => URL.revokeObjectURL(link.href), addressLifeMs);
  panel.tell('资料已导出。');
}
