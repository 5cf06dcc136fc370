/*
 * Rearranges the label page for a phone: two dialogs are added to the panel, the existing settings
 * and preview go into their bodies, and the steps and a settings key join what stays in view.
 * Existing elements are moved, not copied, so they keep their ids and listeners. It is meant for
 * one run on a page that already has the panel; a second would add the new parts again.
 */
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { icon } from '../../ui/look/icons';
import { kindOptions } from '../jobs-preview/template-kinds';

/** A phone has no room beside the products: one row of keys stays in view, everything else opens over the page. */

const kinds = html`<label class="field"><span class="cap">统一价签</span><select class="box" id="lpBatchTemplateAll">${kindOptions('normal')}</select></label>`;

/**
 * Empty here; renderFlow writes the printer's name on it.
 */
const printer = html`<div class="field"><span class="cap">打印机</span><button class="key" type="button" id="lpPrinter"></button></div>`;

const close = (label: string) =>
  html`<button class="key bare icon-only" type="button" aria-label="${label}">${rawHtml(icon('close'))}</button>`;

const sheets = html`<dialog class="dialog-frame lp-phone-sheet" id="lpPhoneSettings" aria-label="打印设置">
    <header class="dialog-head"><h2>打印设置</h2><span class="spring"></span>${close('关闭')}</header>
    <div class="lp-phone-sheet-body"></div>
    <footer><button class="key main tall wide" type="button">完成</button></footer>
  </dialog>
  <dialog class="dialog-frame lp-phone-sheet" id="lpPhonePreview" aria-label="价签预览">
    <header class="dialog-head"><h2>价签预览</h2><span class="spring"></span>${close('关闭预览')}</header>
    <p class="lp-problem" id="lpPhonePreviewProblem"></p>
    <div class="lp-phone-sheet-body"></div>
    <footer><button class="key tall" type="button">返回</button><button class="key main tall" type="button" id="lpPhonePreviewPrint">打印</button></footer>
  </dialog>`;

const settingsKey = html`<button class="key icon-only" type="button" id="lpOpenSettings" aria-label="打印设置">${rawHtml(icon('settings'))}</button>`;

/**
 * renderSteps marks these by position, 0 to 2, so their order matters.
 */
const steps = html`<ol class="lp-flow-steps" id="lpFlowSteps" aria-label="打印步骤"><li>选商品</li><li>连打印机</li><li>打印</li></ol>`;

function place(markup: typeof kinds): Element[] {
  const holder = document.createElement('template');
  setHtml(holder, markup);
  // Copied into an array, since the live collection shrinks as its elements move to the page.
  return [...holder.content.children];
}

export function arrangeForPhone(): void {
  const panel = $('.label-jobs');
  const settings = $('#lpSettings');
  const preview = $('#lpPreviewList');
  const choosing = document.createElement('div');
  choosing.className = 'lp-phone-choosing';
  // Must come before the moves below, which look for the dialogs' bodies in the page.
  panel?.append(...place(sheets));
  settings?.prepend(...place(printer));
  // Only the app prints several kinds.
  if (isAndroidApp()) settings?.querySelector('.lp-batch-editor')?.before(...place(kinds));
  if (settings) $('#lpPhoneSettings .lp-phone-sheet-body')?.append(settings);
  if (preview) $('#lpPhonePreview .lp-phone-sheet-body')?.append(preview);
  const hint = $('#lpFlowHint');
  // The box takes its place before the hint moves into it. The other way round it would have to be
  // inserted into itself, which throws.
  hint?.before(...place(steps), choosing);
  // append would write a missing element as the text "null".
  choosing.append(...[hint, $('#lpSelectAll'), $('#lpSelectNone')].filter((part) => part !== null));
  $('.lp-keys')?.prepend(...place(settingsKey));
}
