import type { TeamPeopleList } from '../../../contract/people';
import { html } from '../../core/dom';
import { type CreationKind, deviceLabel } from './device-labels';

/** One key for everything that can be added, in the order in which the server names them. */
export function renderCreatorChoice({ job_details }: TeamPeopleList) {
  const options = Object.entries(job_details).map(([kind, { label, spanish, start }]) => {
    const name = deviceLabel(kind as CreationKind, label);
    return html`<button class="team-job-option toggle" type="button" data-device-role="${kind}" data-initial="${[...name][0]}"
      aria-label="${`${name} ${spanish} · ${start}起`}"><b>${name}</b><small>${spanish} <span>${start}起</span></small></button>`;
  });
  return html`<h4>给谁或什么设备建资料？</h4><div class="team-job-options">${options}</div>`;
}
