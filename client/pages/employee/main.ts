/*
 * Brings up the employee page in one pass while the module is evaluated. The state begins first,
 * because the toast relies on it; sign-in, notices, dialogs, text fields and the handlers that
 * printing needs follow, each started by a plain call. The page itself comes last and waits for
 * two things in turn, the parsed document and the kept texts, so startStaffPage finds the handlers
 * started and the texts in place.
 */
import { whenParsed } from '../../core/dom';
import { coreState } from '../../core/initial-state';
import { textsRestored } from '../../core/kept-texts';
import { startNativeIdentity } from '../../core/sign-in/native-identity';
import { beginState } from '../../core/state';
import { startDatePicker } from '../../ui/dates/picker';
import { startDialog, startPageQuestions } from '../../ui/dialogs/dialog';
import { startExpandChevrons } from '../../ui/expansion/chevrons';
import { startCloseControls } from '../../ui/frame/close-controls';
import { startReturnButtons } from '../../ui/frame/return-buttons';
import { startNoticeParticles } from '../../ui/notices/particles';
import { startToast } from '../../ui/notices/toast';
import { startDecimalFields } from '../../ui/numbers/decimal-handlers';
import { publishStoredDecimal } from '../../ui/numbers/stored-decimal';
import { startColumnReorder } from '../../ui/reorder/columns';
import { startReorder } from '../../ui/reorder/reorder';
import { startSaveResultNotices } from '../../ui/save-results/notices';
import { startPasswordVisibility } from '../../ui/text-fields/password-visibility';
import { startScanner } from '../../ui/text-fields/scanner';
import { startTextEditMenu } from '../../ui/text-fields/text-edit-menu';
import { publishEmployeeScanner } from './products/scanner';
import { startStaffPage } from './start-up';

// For the toast alone: nothing else here has a state of the main page's.
beginState(coreState);
startNativeIdentity();
startToast();
startSaveResultNotices();
startNoticeParticles();
startDialog();
startPageQuestions();
startScanner();
startPasswordVisibility();
startTextEditMenu();
startCloseControls();
startReturnButtons();
publishStoredDecimal();
// Label printing and leaving reach the scanner through window.VarnoEmployeeScanner with optional
// calls, so they would pass silently over one that isn't there.
publishEmployeeScanner();

// What the page that prints is made of
startDecimalFields();
startDatePicker();
startReorder();
startColumnReorder();
startExpandChevrons();

// What its person has kept on this device stands there by then.
whenParsed(() => void textsRestored().then(() => startStaffPage()));
