/*
 * Saves a profile in a fixed order: check the fields, send the record, draw the answer, then send
 * changed permissions in a second request. The first request can succeed and the second fail, so
 * the second has error texts of its own. Changes count as sent only after their request has
 * succeeded, which lets the user try again without typing anew.
 */
import type { PersonProfileRecord, ProfileField } from '../../../contract/people';
import { isRecord } from '../../core/json-record';
import { errorMessage, isOutdated } from '../../core/requests/error';
import { isInDoubt, reasonOf } from '../../core/requests/refusals';
import type { IdentityForm } from './identity';
import type { ProfilePanel } from './panel';
import { isPermissionName, type PermissionsBlock } from './permissions';
import { type ProfileInputs, profileSave, shownFields } from './save-rules';

/** Saves what the fields say and, since it stands under the same key, which functions are ticked. */
export async function saveProfile(
  panel: ProfilePanel,
  profile: PersonProfileRecord,
  form: IdentityForm,
  permissions: PermissionsBlock,
): Promise<void> {
  refuseProblems(form);
  const inputs = readInputs(panel, profile, form);
  if (!inputs.deviceName.trim() || !inputs.holderName.trim()) throw new Error('请填写设备名称和持有人姓名。');
  if (!profile.can_save) throw new Error('这份资料现在不能保存，请重新加载后再试。');

  // Ticks are left out because they travel in the second request; settled here, they would no
  // longer be found by the check that starts it.
  const arrived = panel.unsaved.send((name) => !isPermissionName(name));
  let saved: PersonProfileRecord;
  try {
    saved = await panel.ask<PersonProfileRecord>('save', profileSave(profile, inputs));
  } catch (error) {
    showRefusedField(form, error);
    if (!isOutdated(error)) throw error;
    // What somebody else wrote comes in, and what was typed here stays for the next attempt.
    await panel.reload();
    throw new Error('刚刚有人在其他设备修改过这份资料。新内容已读入，您填写的还在，请核对后再保存。');
  }
  // Settled before drawing, so that only what was changed during the request is still unsaved when
  // the new controls appear.
  arrived();
  panel.draw(saved);
  if (panel.unsaved.some(isPermissionName)) await savePermissions(panel, permissions);
  panel.tell('资料已保存。');
}

async function savePermissions(panel: ProfilePanel, permissions: PermissionsBlock): Promise<void> {
  try {
    await permissions.save();
  } catch (error) {
    // The record is stored by now, so the message has to tell both halves apart, and whether the
    // second is refused or merely unknown.
    const outcome = isInDoubt(error) ? '还不知道功能权限是否已保存' : '功能权限没有保存';
    throw new Error(`资料已保存，但${outcome}：${reasonOf(error)}`);
  }
  await panel.reload();
  await panel.afterChange();
}

function refuseProblems({ fields }: IdentityForm): void {
  const open = [...fields.values()].filter(({ control }) => !control.disabled);
  // Every open field is checked before the first problem is picked. Disabled ones are passed over,
  // since the user couldn't correct them.
  const wrong = open.map((field) => ({ field, problem: field.check() })).find(({ problem }) => problem);
  if (!wrong) return;
  wrong.field.control.focus();
  throw new Error(wrong.problem);
}

function readInputs(
  { person, unsaved }: ProfilePanel,
  profile: PersonProfileRecord,
  form: IdentityForm,
): ProfileInputs {
  // Undefined means that there is no such control, an empty text that it is blank; only the former
  // leads to the fallbacks below.
  const typedIn = (name: string): string | undefined => form.fields.get(name)?.control.value;
  const changed = new Map<ProfileField, string>();
  for (const field of shownFields(profile)) {
    const value = typedIn(field);
    // Unchanged fields stay out, so one that the user can't read, and that is therefore drawn
    // empty, doesn't wipe the stored value.
    if (value !== undefined && unsaved.has(field)) changed.set(field, value);
  }
  const deviceName = typedIn('device_name') ?? '';
  return {
    deviceName,
    // A device at the till has no holder's field; its name stays what it is.
    holderName: typedIn('display_name') ?? (profile.display_name || person.display_name || deviceName),
    job: typedIn('job_key') ?? '',
    changed,
  };
}

/**
 * An error that names no field, or one that isn't in the form, marks nothing.
 */
function showRefusedField(form: IdentityForm, error: unknown): void {
  const name = isRecord(error) && typeof error.field === 'string' ? error.field : '';
  form.fields.get(name)?.show(errorMessage(error) || '请核对这一项。');
}
