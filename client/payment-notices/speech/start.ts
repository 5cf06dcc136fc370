/*
 * Offers the speech functions to the rest of the console as services, and lets the panel's list of
 * voices follow the speaker.
 */
import { provide } from '../../core/services';
import { currentScope } from '../console-state/place';
import { mpConsole } from '../console-state/state';
import { announcePayment, stopAnnouncements } from './announcements';
import { renderNoticeSettings, showVoices } from './panel';
import { areAnnouncementsKept, readSettings } from './settings';
import { page } from './speaker';

function loadNoticeSettings(): void {
  mpConsole.settings = readSettings(mpConsole.scope);
}

/** Says payments aloud, as this device was told to. */
export function startSpeech(): void {
  provide({
    loadNoticeSettings,
    // Asks for the current scope at each call, whereas the settings are loaded for
    // `mpConsole.scope`.
    hasSavedAnnouncements: () => areAnnouncementsKept(currentScope()),
    announcePayment,
    stopAnnouncements,
    renderNoticeSettings,
  });
  page.speaker?.followVoices(showVoices);
}
