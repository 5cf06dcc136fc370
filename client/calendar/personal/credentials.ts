/*
 * Draws credentials as cards and puts them into two places on the page. Both renderers read
 * `calendar.credentials` at the moment of the call and go through `credentialCard`, which adds
 * buttons or a progress bar as its options ask. They have to be called again after that list
 * changes. The note and the bar can also be had without a card.
 */
import type { CalendarCredential } from '../../../contract/calendar';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { separator } from '../days';
import { calendar } from '../page-state';
import { remainingTime } from './validity';

/** From fewer days on, the bar warns. */
const warningDays = 30;

export function credentialNote({ notes }: Pick<CalendarCredential, 'notes'>): Markup | false {
  // Missing notes and notes made of blanks alone end as `false`, so no empty paragraph is drawn.
  const text = String(notes ?? '').trim();
  return text !== '' && html`<p class="calendar-credential-note">${text}</p>`;
}

/** For those who put it into markup of their own. */
export const credentialNoteHtml = (credential: CalendarCredential): string => String(credentialNote(credential) || '');

/** How far the time between issue and expiry has run. */
export function credentialProgress(credential: CalendarCredential): Markup {
  // With 29 days left the fill gets its warning class, with 30 not yet; days below zero keep it.
  const { issued_date, issued_time, expiry_date, expiry_time, progress_percent, remaining_days } = credential;
  // An empty time drops out together with its space, leaving the bare date.
  const moment = (date: string, time: string): string => [date, time].filter(Boolean).join(' ');
  // Keeps the width between 0 and 100: 140 fills the bar, -5 leaves it empty, and what isn't a
  // number counts as 0.
  const width = Math.min(100, Math.max(0, Number(progress_percent) || 0));
  return html`<div class="calendar-credential-progress">
      <div class="calendar-progress-meta">
        <span>${moment(issued_date, issued_time)} → ${moment(expiry_date, expiry_time)}</span>
        <span>${remainingTime(credential)}</span>
      </div>
      <div class="calendar-progress-track">
        <div class="calendar-progress-fill${remaining_days < warningDays && ' warning'}" style="width: ${width}%"></div>
      </div>
    </div>`;
}

export function credentialCard(
  credential: CalendarCredential,
  { hasActions = false, hasProgress = false }: { hasActions?: boolean; hasProgress?: boolean },
): Markup {
  const { name, remind_days } = credential;
  return html`<article class="calendar-credential-card">
      <b>${name}</b>
      ${hasActions && actions(credential)}
      <small>提前 ${remind_days} 天提醒${separator}${remainingTime(credential)}</small>
      ${credentialNote(credential)}
      ${hasProgress && credentialProgress(credential)}
    </article>`;
}

/**
 * Every card shows the same two words on its buttons, so the labels add the credential's name.
 */
const actions = ({ id, name }: CalendarCredential): Markup => html`<div class="calendar-manage-actions">
    <button class="key secondary" type="button" data-edit-calendar-credential="${id}" aria-label="修改：${name}">修改</button>
    <button class="key secondary" type="button" data-delete-calendar-credential="${id}" aria-label="删除：${name}">删除</button>
  </div>`;

/** In the manager, where they are changed. */
export function renderCredentialList(): void {
  const cards = calendar.credentials.map((credential) => credentialCard(credential, { hasActions: true }));
  setHtml($('#calendarCredentialList'), html`${cards}`);
}

/** Beside the month, where they are read. */
export function renderCredentialOverview(): void {
  const cards = calendar.credentials.map((credential) => credentialCard(credential, { hasProgress: true }));
  setHtml($('#calendarCredentialOverview'), html`${cards}`);
}
