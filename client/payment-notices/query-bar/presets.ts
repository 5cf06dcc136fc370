/*
 * Writes a preset's days into the period fields, marks its button and moves the days on when the
 * shop's date changes. The remembered day of writing and the active button together tell
 * followCalendar whether anything is out of date. Nothing here asks for records; that is left to
 * the callers.
 */
import { shopToday } from '../../ui/dates/buenos-aires-time';
import { setBanner } from '../console-state/banner';
import { chosenValue } from '../console-state/place';
import { mpConsole } from '../console-state/state';
import { writeWholeDays } from '../period/times';
import { presetDays } from './days';

const presetButtons = (): NodeListOf<HTMLElement> => document.querySelectorAll('#mpFilters [data-mp-preset]');

/** Without a preset none is marked: the days are the user's own. */
export function markPreset(preset = ''): void {
  for (const button of presetButtons()) {
    const isActive = button.dataset.mpPreset === preset;
    button.classList.toggle('active', isActive);
    button.setAttribute('aria-pressed', String(isActive));
  }
}

let writtenOn = '';

export function applyPreset(preset: string): void {
  // Read once, so that midnight can't fall between the day remembered and the days written.
  writtenOn = shopToday();
  writeWholeDays(presetDays(preset, writtenOn));
  markPreset(preset);
}

/** The page is open for days: what is called today must be today. */
export function followCalendar(): void {
  const active = [...presetButtons()].find((button) => button.classList.contains('active'));
  if (!active?.dataset.mpPreset || writtenOn === shopToday()) return;
  applyPreset(active.dataset.mpPreset);
  mpConsole.page = 1;
}

export function validateDateRange(): boolean {
  const [start, end] = [chosenValue('mpStart'), chosenValue('mpEnd')];
  // Text comparison follows time only while both fields use the same year-first form.
  const isValid = start !== '' && end !== '' && start <= end;
  if (!isValid) setBanner('请选择正确的日期：开始日期不能晚于结束日期。', 'error');
  return isValid;
}
