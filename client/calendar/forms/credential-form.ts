/*
 * Tells the shared RecordForm how to read, clear and check the credential form, and fills it when
 * a stored credential is to be edited. Values go into the fields through fill, which also renews
 * the line about the reminder.
 */
import { type CalendarCredential, type CalendarCredentialInput, calendarPaths } from '../../../contract/calendar';
import { $ } from '../../core/dom';
import { calendar } from '../page-state';
import { RecordForm } from './record-form';

const field = <Field extends Element = HTMLInputElement>(name: string): Field | null =>
  $<Field>(`#calendarCredential${name}`);
const textOf = (name: string): string => field(name)?.value ?? '';

export const credentialForm = new RecordForm<CalendarCredentialInput>({
  prefix: 'calendarCredential',
  path: calendarPaths.credentials,
  // A function, so that the list is looked up when needed and not once when the module loads.
  records: () => calendar.credentials,
  read: () => ({
    name: textOf('Name').trim(),
    issued_date: textOf('Issued'),
    expiry_date: textOf('Expiry'),
    issued_time: textOf('IssuedTime'),
    expiry_time: textOf('ExpiryTime'),
    remind_days: Number(textOf('RemindDays')),
    notes: textOf('Notes').trim(),
  }),
  nameOf: ({ name }) => name,
  clear() {
    // Only the reminder gets a value here; fill leaves the other fields alone.
    fill({ remind_days: 7 });
    showNameCaption('新建证件名称 *');
  },
  // The credential can be stored while its notes are not: notes were sent, but the reply has no
  // text for them. Empty notes raise no complaint.
  problemOf: ({ notes }, reply) =>
    notes && typeof reply?.notes !== 'string' ? '证件已保存，但备注没有保存。请再保存一次。' : '',
});

export function beginCredentialEdit(credential: CalendarCredential): void {
  credentialForm.begin(credential.id, () => {
    fill(credential);
    showNameCaption('证件名称 *');
    const { notes, issued_time, expiry_time } = credential;
    const fold = field('Notes')?.closest('details');
    // Opened only when it holds notes or a time, so these aren't overlooked.
    if (fold) fold.open = Boolean(notes || issued_time || expiry_time);
  });
}

/** What the credential doesn't say stays as it is. */
function fill(credential: Partial<CalendarCredentialInput>): void {
  const values = {
    Name: credential.name,
    Issued: credential.issued_date,
    Expiry: credential.expiry_date,
    IssuedTime: credential.issued_time,
    ExpiryTime: credential.expiry_time,
    RemindDays: credential.remind_days,
    Notes: credential.notes,
  };
  for (const [name, value] of Object.entries(values)) {
    const control = field(name);
    // An empty text is written too and clears the field; only undefined is passed over.
    if (control && value !== undefined) control.value = String(value);
  }
  // Values set by script fire no input event, so the line has to be renewed by hand.
  showReminderGist();
}

function showNameCaption(text: string): void {
  const caption = field<HTMLElement>('NameCaption');
  if (caption) caption.textContent = text;
}

/** What the closed part of the form says. */
export function showReminderGist(): void {
  const gist = field<HTMLOutputElement>('Gist');
  // An empty field counts as 0 days.
  if (gist) gist.textContent = `提前 ${Number(textOf('RemindDays'))} 天提醒`;
}
