import { whenParsed } from '../../core/dom';
import { startDatePicker } from '../../ui/dates/picker';
import { startNoticeParticles } from '../../ui/notices/particles';
import { startSaveResultNotices } from '../../ui/save-results/notices';
import { startSetupPage } from './setup-page';

startSaveResultNotices();
startNoticeParticles();
startDatePicker();
whenParsed(() => void startSetupPage());
// The browser brings the page back as it was left, busy with a set-up that is long done.
window.addEventListener('pageshow', ({ persisted }) => {
  if (persisted) location.reload();
});
