/*
 * Starts the services that the login page shares with the rest of the client, then the login form
 * itself, unless the page was opened in file mode.
 */
import { whenParsed } from '../../core/dom';
import { startPlatform } from '../../core/host/platform';
import { startNativeIdentity } from '../../core/sign-in/native-identity';
import { startDatePicker } from '../../ui/dates/picker';
import { startCloseControls } from '../../ui/frame/close-controls';
import { startNoticeParticles } from '../../ui/notices/particles';
import { startSaveResultNotices } from '../../ui/save-results/notices';
import { startPasswordVisibility } from '../../ui/text-fields/password-visibility';
import { startTextEditMenu } from '../../ui/text-fields/text-edit-menu';
import { startLoginPage } from './login-page';

// Opened from the disk there is no server to sign in to.
if (!window.TarvelBootstrap?.fileMode) {
  startPlatform();
  startNativeIdentity();
  startPasswordVisibility();
  startSaveResultNotices();
  startNoticeParticles();
  startDatePicker();
  startTextEditMenu();
  startCloseControls();
  // The form's code works on elements of the document, so it waits for the parser. Called without
  // options, it leaves pages through browserDeparture.
  whenParsed(() => startLoginPage());
}
