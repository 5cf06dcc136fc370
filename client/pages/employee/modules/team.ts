/*
 * Draws the list of people: the form for a new one if the reply allows it, then a folded row for
 * each person. A row shows what the list already knows, and its details are fetched by fillPerson
 * when it is first opened. The place is handed on to the form and the rows, so a change made in
 * either can reopen the list.
 */
import type { TeamPersonRecord } from '../../../../contract/people';
import type { StaffTeamList } from '../../../../contract/staff-page';
import { html, type Markup, setHtml } from '../../../core/dom';
import { createPersonForm } from './new-person';
import { fillPerson } from './person';
import type { TeamPlace } from './place';

/** The store's people, for whoever leads them. */

const picture = ({ display_name, avatar_url }: TeamPersonRecord): Markup => {
  const name = `${display_name || '员工'}头像`;
  // Without a picture the first character stands in. Spreading splits by code points, so a
  // character made of two units isn't cut in half.
  return avatar_url
    ? html`<img class="avatar" src="${avatar_url}" alt="${name}" width="44" height="44">`
    : html`<span class="avatar" role="img" aria-label="${name}">${[...(display_name || '员')][0]}</span>`;
};

function personRow(person: TeamPersonRecord, jobs: StaffTeamList['job_options'], place: TeamPlace): HTMLElement {
  const row = document.createElement('details');
  const facts = [
    person.staff_number || '没有编号',
    jobs[person.job_key] || '待确认岗位',
    person.status === 'active' ? '在职' : '停用',
  ];
  setHtml(
    row,
    html`<summary>${picture(person)}<span><b>${person.display_name || '员工'}</b><small>${facts.join(' · ')}</small></span></summary>
      <div class="staff-person"></div>`,
  );
  const body = row.querySelector('.staff-person');
  let isRead = false;
  row.addEventListener('toggle', () => {
    if (!row.open || isRead || !body) return;
    // Set before the reading starts, so closing and opening the row again doesn't send a second
    // request or discard what has been typed.
    isRead = true;
    void fillPerson(body, person.id, place);
  });
  return row;
}

export function renderTeamModule(list: StaffTeamList, content: Element, place: TeamPlace): void {
  content.replaceChildren();
  if (list.can_create === true) content.append(createPersonForm(list.create_jobs, place));
  content.append(...list.items.map((person) => personRow(person, list.job_options, place)));
  // The line gets a paragraph of its own, because setting the content's markup would remove the
  // form above it.
  if (list.items.length === 0) setHtml(content.appendChild(document.createElement('p')), html`店里还没有其他人员。`);
}
