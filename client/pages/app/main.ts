import { provideDatabaseCards } from '../../backup/database-cards';
import { startDatabaseBackup } from '../../backup/start';
import { publishAppBridge } from '../../core/app-bridge';
import { provideAreaOpeners } from '../../core/area-openers';
import { startBackNavigation } from '../../core/back-navigation';
import { keepCapabilityVisibilityAfterLoads, startCapabilities } from '../../core/capability-visibility';
import { startClickDispatcher } from '../../core/click-dispatcher';
import { markWindowsProductClient } from '../../core/host-mode';
import { coreState } from '../../core/initial-state';
import { startInquiryKeys } from '../../core/inquiry-keys';
import { provideLoginDevice } from '../../core/login-device-current';
import { startNativeIdentity } from '../../core/native-identity';
import { startOffline } from '../../core/offline/start';
import { startPlatform } from '../../core/platform';
import { startSignOut } from '../../core/sign-out';
import { startApi } from '../../core/start-api';
import { startClient } from '../../core/start-up';
import { beginState } from '../../core/state';
import { provideTabNavigation } from '../../core/tab-navigation';
import { startDatabaseAccess } from '../../database/access';
import { startClientSurface } from '../../database/client-surface';
import { startConnectionFeedback } from '../../database/connection-failure';
import { startConnectionRecords } from '../../database/connection-records';
import { startConnectionRecordSummary } from '../../database/connection-records-summary';
import { startOverview } from '../../database/overview';
import { startDatabaseReadGuard } from '../../database/page-read-guard';
import { startSetupGuide } from '../../database/setup-guide';
import { startDatabaseConnection } from '../../database/start';
import { databaseState } from '../../database/state';
import { startEditorKeyboard } from '../../editor/editor-keyboard';
import { startEditorFormRules } from '../../editor/form-rules';
import { startProductEditor } from '../../editor/product-editor';
import { startProductMetadata } from '../../editor/product-metadata';
import { startProductPanels } from '../../editor/product-panels';
import { editorState } from '../../editor/state';
import { publishCellVisibility } from '../../editor-layout/cell-visibility';
import { startBatchRetail } from '../../inquiry/batch-retail';
import { startInquirySearch } from '../../inquiry/search-start';
import { inquiryState } from '../../inquiry/state';
import { startInquiryTable } from '../../inquiry/table-start';
import { payrollState } from '../../payroll/state';
import { startPurchaseClicks } from '../../purchase/page-clicks';
import { purchaseState } from '../../purchase/state';
import { startUpdateTime } from '../../release/update-time';
import { salesState } from '../../sales/state';
import { startBackgroundSave } from '../../saving/background-save';
import { startDevicePermissionMatrix } from '../../team/device-grants';
import { teamState } from '../../team/state';
import { toolsState } from '../../tools/state';
import { startBrandParticles } from '../../ui/brand-particles';
import { startBrandStory } from '../../ui/brand-story';
import { startCloseControls } from '../../ui/close-controls';
import { startColumnReorder } from '../../ui/column-reorder';
import { startContentExpansion } from '../../ui/content-expansion';
import { startDatePicker } from '../../ui/date-picker';
import { startDecimalFields } from '../../ui/decimal-field-handlers';
import { startDialog, startPageQuestions } from '../../ui/dialog';
import { startExpandChevrons } from '../../ui/expand-chevrons';
import { startFontSize } from '../../ui/font-size';
import { startHelpAutoClose } from '../../ui/help-auto-close';
import { startInteractionFeedback } from '../../ui/interaction-feedback';
import { startMotionMode } from '../../ui/motion-mode';
import { startNavigation } from '../../ui/navigation';
import { startNavigationMotion } from '../../ui/navigation-motion';
import { startNoticeParticles } from '../../ui/notice-particles';
import { startNumberFit } from '../../ui/number-fit';
import { startNumberOverflow } from '../../ui/number-overflow';
import { startNumberSelection } from '../../ui/number-selection';
import { startPasswordVisibility } from '../../ui/password-visibility';
import { startReorder } from '../../ui/reorder';
import { startRequestBusy } from '../../ui/request-busy';
import { startReturnButtons } from '../../ui/return-buttons';
import { startSaveResultNotices } from '../../ui/save-result-notices';
import { startSettingsCards } from '../../ui/settings-cards';
import { startSidebarWidths } from '../../ui/sidebar-widths';
import { uiState } from '../../ui/state';
import { publishStoredDecimal } from '../../ui/stored-decimal';
import { startTextEditMenu } from '../../ui/text-edit-menu';
import { startProductUpdateNotices, startToast } from '../../ui/toast';
import { provideAreasToCome } from './areas-to-come';

// A page opened from the disk shows only how to start the server.
if (!window.TarvelBootstrap?.fileMode) startMainPage();

function startMainPage(): void {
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
  provideAreasToCome();
  // First, so that the device's own copy opens while the rest starts
  startOffline();

  // What everything else stands on
  markWindowsProductClient();
  startMotionMode();
  startRequestBusy();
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
  keepCapabilityVisibilityAfterLoads();

  startClickDispatcher();
  startInquiryKeys();
  startClient();
  startProductUpdateNotices();
}
