import { whenParsed } from '../../core/dom';
import { startNativeIdentity } from '../../core/native-identity';
import { startPlatform } from '../../core/platform';
import { startCloseControls } from '../../ui/close-controls';
import { startDatePicker } from '../../ui/date-picker';
import { startNoticeParticles } from '../../ui/notice-particles';
import { startPasswordVisibility } from '../../ui/password-visibility';
import { startSaveResultNotices } from '../../ui/save-result-notices';
import { startTextEditMenu } from '../../ui/text-edit-menu';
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
  whenParsed(() => startLoginPage());
}
