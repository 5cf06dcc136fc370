/*
 * Starts the whole main page in one fixed sequence, unless the bootstrap object reports that the
 * page was opened from the disk; without such an object it starts as usual. The shared state comes
 * first, then offline support, the groundwork of notices, host, identity, api and database, then
 * the frame with its navigation, and then the areas. Functions that take over what the areas have
 * set up follow, and the click and key handling and the client come near the end. Modules work
 * together through what earlier calls have left in place, so a call can't be moved without
 * checking what it relies on.
 */
import { provideDatabaseCards } from '../../backup/choice/database-cards';
import { startDatabaseBackup } from '../../backup/start';
import { publishAppBridge } from '../../core/bridge/app-bridge';
import { markWindowsProductClient } from '../../core/host/mode';
import { startPlatform } from '../../core/host/platform';
import { coreState } from '../../core/initial-state';
import { provideAreaOpeners } from '../../core/navigation/area-openers';
import { startBackNavigation } from '../../core/navigation/back';
import { startClickDispatcher } from '../../core/navigation/click-dispatcher';
import { startInquiryKeys } from '../../core/navigation/inquiry-keys';
import { provideTabNavigation } from '../../core/navigation/tabs';
import { startOffline } from '../../core/offline/start';
import { keepCapabilityVisibilityAfterLoads, startCapabilities } from '../../core/rights/capability-visibility';
import { provideLoginDevice } from '../../core/sign-in/login-device-current';
import { startNativeIdentity } from '../../core/sign-in/native-identity';
import { startSignOut } from '../../core/sign-in/sign-out';
import { startApi } from '../../core/start-api';
import { startClient } from '../../core/start-client';
import { beginState } from '../../core/state';
import { startDatabaseAccess } from '../../database/access/access';
import { startDatabaseReadGuard } from '../../database/connecting/page-read-guard';
import { startOverview } from '../../database/overview/overview';
import { startSetupGuide } from '../../database/pairing/setup-guide';
import { startConnectionFeedback } from '../../database/records/failure';
import { startConnectionRecords } from '../../database/records/records';
import { startConnectionRecordSummary } from '../../database/records/summary';
import { startDatabaseConnection } from '../../database/start-connection';
import { databaseState } from '../../database/state';
import { startClientSurface } from '../../database/status/client-surface';
import { startProductMetadata } from '../../editor/choices/metadata';
import { startEditorFormRules } from '../../editor/start-form';
import { startEditorKeyboard } from '../../editor/start-keyboard';
import { startProductPanels } from '../../editor/start-panels';
import { startProductEditor } from '../../editor/start-product';
import { editorState } from '../../editor/state';
import { publishCellVisibility } from '../../editor-layout/cell-visibility';
import { startBatchRetail } from '../../inquiry/batch-retail/start';
import { startInquirySearch } from '../../inquiry/start-search';
import { startInquiryTable } from '../../inquiry/start-table';
import { inquiryState } from '../../inquiry/state';
import { payrollState } from '../../payroll/state';
import { startPurchaseClicks } from '../../purchase/page-clicks';
import { purchaseState } from '../../purchase/state';
import { startUpdateTime } from '../../release/update-time';
import { salesState } from '../../sales/state';
import { startBackgroundSave } from '../../saving/background-save';
import { startDevicePermissionMatrix } from '../../team/device-grants';
import { teamState } from '../../team/state';
import { toolsState } from '../../tools/state';
import { startBrandParticles } from '../../ui/brand/particles';
import { startBrandStory } from '../../ui/brand/story';
import { startDatePicker } from '../../ui/dates/picker';
import { startDialog, startPageQuestions } from '../../ui/dialogs/dialog';
import { startHelpAutoClose } from '../../ui/dialogs/help-auto-close';
import { startExpandChevrons } from '../../ui/expansion/chevrons';
import { startContentExpansion } from '../../ui/expansion/expansion';
import { startInteractionFeedback } from '../../ui/feedback/feedback';
import { startCloseControls } from '../../ui/frame/close-controls';
import { startNavigation } from '../../ui/frame/navigation';
import { startReturnButtons } from '../../ui/frame/return-buttons';
import { startSidebarWidths } from '../../ui/frame/sidebar-widths';
import { startMotionMode } from '../../ui/motion/mode';
import { startNavigationMotion } from '../../ui/motion/navigation';
import { startNoticeParticles } from '../../ui/notices/particles';
import { startRequestBusy } from '../../ui/notices/request-busy';
import { startProductUpdateNotices, startToast } from '../../ui/notices/toast';
import { startNumberFit } from '../../ui/number-fit/fit';
import { startNumberOverflow } from '../../ui/number-fit/overflow';
import { startDecimalFields } from '../../ui/numbers/decimal-handlers';
import { startNumberSelection } from '../../ui/numbers/selection';
import { publishStoredDecimal } from '../../ui/numbers/stored-decimal';
import { startColumnReorder } from '../../ui/reorder/columns';
import { startReorder } from '../../ui/reorder/reorder';
import { startSaveResultNotices } from '../../ui/save-results/notices';
import { startSettingsCards } from '../../ui/settings/cards';
import { startFontSize } from '../../ui/settings/font-size';
import { uiState } from '../../ui/state';
import { startPasswordVisibility } from '../../ui/text-fields/password-visibility';
import { startTextEditMenu } from '../../ui/text-fields/text-edit-menu';
import { provideAreasToCome } from './areas-to-come';

// A page opened from the disk shows only how to start the server.
if (!window.TarvelBootstrap?.fileMode) startMainPage();

/**
 * The calls run one after another without awaiting anything, so timers and events get their turn
 * only after the last one. Work that a start function leaves to a promise may therefore still be
 * open when the next one begins. Nothing is caught here either: an exception in one call keeps all
 * later ones from running.
 */
function startMainPage(): void {
  // State has to exist before any start function reads it. Fields of different areas lie side by
  // side in one object, as the tax tests show with `state.databaseConnection` and
  // `state.taxInvoiceData`, so a new field needs a name that no other of these parts uses.
  beginState(
    coreState,
    uiState,
    databaseState,
    inquiryState,
    editorState,
    purchaseState,
    salesState,
    teamState,
    toolsState,
    payrollState,
  );
  // Comes ahead of every start call, so that what it provides is there when any of them runs.
  provideAreasToCome();
  // First, so that the device's own copy opens while the rest starts
  startOffline();

  // What everything else stands on
  markWindowsProductClient();
  startMotionMode();
  startRequestBusy();
  // Toasts and dialogs are ready before the host, the identity, the api and the database start, so
  // those can already report or ask something.
  startToast();
  startDialog();
  startPageQuestions();
  startPasswordVisibility();
  startPlatform();
  startNativeIdentity();
  startApi();
  startProductMetadata();
  provideLoginDevice();
  startDevicePermissionMatrix();
  startDatabaseConnection();
  startDatabaseBackup();
  startDatabaseReadGuard();
  startConnectionFeedback();
  publishStoredDecimal();
  // The number rules differ by host, and the typing tests note that the apps' own rules begin once
  // in a page and stay. The call therefore belongs after the host has been dealt with above, and
  // calling it again is no way to change them.
  startDecimalFields();
  startNumberSelection();
  startNumberOverflow();
  startNumberFit();
  startHelpAutoClose();
  startDatePicker();
  startReorder();
  startColumnReorder();
  startTextEditMenu();
  startUpdateTime();

  // The frame: who may see what, and how to get there
  startCapabilities();
  provideAreaOpeners();
  provideTabNavigation();
  startBackNavigation();
  startNavigation();
  startNavigationMotion();
  startClientSurface();
  startDatabaseAccess();
  startOverview();
  provideDatabaseCards();
  startConnectionRecords();
  startConnectionRecordSummary();
  startSetupGuide();
  startSignOut();
  publishAppBridge();
  startSidebarWidths();
  // The till's sound test relies on this leaving out keys with a tone of their own, such as
  // `#confirmOutagePayment`, so that a press is not heard twice.
  startInteractionFeedback();
  startFontSize();
  startContentExpansion();
  startExpandChevrons();
  startBrandParticles();
  startBrandStory();
  startCloseControls();
  startReturnButtons();
  startSettingsCards();

  // The areas
  publishCellVisibility();
  // Only the editor, the inquiry, background saving and the purchase clicks are started in this
  // group. Sales, payroll and tools hand in nothing but their state in this function.
  startProductEditor();
  startEditorFormRules();
  startProductPanels();
  startEditorKeyboard();
  startInquiryTable();
  startInquirySearch();
  startBatchRetail();
  startBackgroundSave();
  startPurchaseClicks();

  // After what these take over
  startSaveResultNotices();
  startNoticeParticles();
  // Split from `startCapabilities`, which ran at the head of the frame: this half builds on
  // functions that the areas have set up by now. The start call of a further area belongs above
  // this group.
  keepCapabilityVisibilityAfterLoads();

  // Clicks and inquiry keys are connected after the areas, so that whatever they lead to has been
  // set up.
  startClickDispatcher();
  startInquiryKeys();
  startClient();
  // Comes from the same module as `startToast` but runs last, after the client has started, while
  // plain toasts were needed from the beginning.
  startProductUpdateNotices();
}
