/*
 * Builds the form that adds a person, and keeps a creation whose outcome is unknown so that it can
 * be repeated unchanged. The kept person lives in the module, outside the form, and so survives
 * the list being drawn anew; the epoch beside it ties it to one session. Saving goes through
 * create(), which decides whether the person is kept, and then reopens the list.
 */
import type { JobKey } from '../../../../contract/people';
import { staffPaths } from '../../../../contract/staff-page';
import { errorStatus } from '../../../core/requests/error';
import { randomUuid } from '../../../core/values/random-uuid';
import { createTeamButton } from '../../../team/fields/button';
import { createTeamField } from '../../../team/fields/field';
import { nameLength } from '../../../team/fields/field-rules';
import { holdPerson, staff, staffRequest } from '../session';
import type { TeamPlace } from './place';

interface NewPerson {
  request_id: string;
  display_name: string;
  job_key: string;
  fields: Record<string, never>;
  feature_permissions: [];
}

/** Sent, and nobody knows what became of it: the same goes out again, or the person would be there twice. */
let unanswered: { readonly epoch: number; readonly person: NewPerson } | null = null;

/**
 * True when the server has surely turned the request down, as with 422. After 408, 425 or 429, a
 * 5xx or a status of 0 the same request may still be repeated, so the person is kept.
 */
const isRefused = (error: unknown): boolean => {
  const status = errorStatus(error);
  return status >= 400 && status < 500 && ![408, 425, 429].includes(status);
};

async function create(person: NewPerson): Promise<void> {
  const isSamePerson = holdPerson();
  // Kept before sending, so that leaving the list while the request is under way doesn't lose it.
  unanswered = { epoch: staff.epoch, person };
  try {
    await staffRequest(staffPaths.teamCreate, person);
    unanswered = null;
  } catch (error) {
    // A refusal that arrives after a change of person leaves the kept entry alone, since it may be
    // somebody else's by then.
    if (isSamePerson() && isRefused(error)) unanswered = null;
    throw error;
  }
}

export function createPersonForm(jobs: Partial<Record<JobKey, string>>, place: TeamPlace): HTMLElement {
  const block = document.createElement('details');
  const summary = block.appendChild(document.createElement('summary'));
  summary.textContent = '添加人员';
  const form = block.appendChild(document.createElement('div'));
  form.className = 'staff-person';
  const sent = unanswered?.epoch === staff.epoch ? unanswered.person : null;
  const name = createTeamField('display_name', '姓名', {
    placeholder: '姓名',
    maxLength: nameLength,
    value: sent?.display_name ?? '',
  });
  const job = createTeamField('job_key', '岗位', { choices: Object.entries(jobs) });
  if (sent) job.control.value = sent.job_key;
  block.open = sent !== null;

  /** What is sent again is what stands there. */
  const holdFields = () => {
    for (const { control } of [name, job]) control.disabled = unanswered !== null;
  };
  const save = async () => {
    const display_name = name.control.value.trim();
    if (!display_name) throw new Error('请填写姓名');
    // A kept person goes out whole, with its first request_id; what the fields hold matters just
    // for a new one.
    const person: NewPerson = unanswered?.person ?? {
      request_id: randomUuid(),
      display_name,
      job_key: job.control.value,
      fields: {},
      feature_permissions: [],
    };
    try {
      await create(person);
    } finally {
      // Runs after a failure too: a refusal frees the fields, a lost answer locks them.
      holdFields();
    }
    await place.reopen();
  };
  if (!sent) unanswered = null;
  holdFields();
  form.append(name.element, job.element, createTeamButton('保存新人员', save, place, 'main'));
  return block;
}
