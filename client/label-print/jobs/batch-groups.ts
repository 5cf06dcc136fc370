import type { LabelPrintBatch } from '../../../contract/label-print';
import { html, type Markup } from '../../core/dom';
import { labelName } from '../jobs-preview/template-kinds';
import { statusLabel } from '../jobs-steps/statuses';

/** The kinds of labels that are printed one after the other; those that no printer has had can still be left out. */
export const batchGroups = ({ groups }: LabelPrintBatch, currentJob: string): Markup =>
  html`<ol class="lp-groups">${groups.map(
    ({ template_kind, job_id, status }, place) => html`<li${job_id === currentJob && html` aria-current="step"`}>
      <span>${place + 1} ${labelName(template_kind)} · ${statusLabel(status)}</span>${
        status === 'RENDERED' &&
        html`<button class="key dense" type="button" data-lp-abandon-group="${template_kind}">不打印这组</button>`
      }</li>`,
  )}</ol>`;
