/*
 * Fills the page's slip from a settled result. All wording and amounts come from slipOf, so this
 * code only places them. Period, net and note go in as text nodes, which keeps markup in a note
 * from being read as HTML; the two lists are built from templates.
 */
import type { PayrollResult } from '../../../contract/payroll-settlement';
import { $, html, setHtml } from '../../core/dom';
import { money } from '../../ui/numbers/amounts';
import { type SlipFact, type SlipLine, slipOf } from './slip';

/** The sheet that is printed and signed. */
export function renderSlip(result: PayrollResult): void {
  const { period, facts, lines, net, note } = slipOf(result);
  $('#payrollSlipPeriod')?.replaceChildren(period);
  setHtml($('#payrollSlipFacts'), html`${facts.map(fact)}`);
  setHtml($('#payrollSlipLines'), html`${lines.map(row)}`);
  $('#payrollSlipNet')?.replaceChildren(money(net));
  $('#payrollSlipNote')?.replaceChildren(note);
}

const fact = ({ label, spanish, value }: SlipFact) =>
  html`<div><dt>${label} <span lang="es">${spanish}</span></dt><dd>${value}</dd></div>`;

/**
 * An empty `how` stays an empty text, so no small element is made for it.
 */
const row = ({ label, spanish, how, amount }: SlipLine) =>
  html`<tr><th scope="row">${label} <span lang="es">${spanish}</span>${how && html`<small>${how}</small>`}</th><td>${money(amount)}</td></tr>`;
