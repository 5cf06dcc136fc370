import type { FastifyInstance } from 'fastify';
import { accountRoutes } from './account/routes';
import { backupRoutes } from './backup/routes';
import { batchPriceRoutes } from './batch-prices/routes';
import { calendarRoutes } from './calendar/routes';
import { cashierRoutes } from './cashier/routes';
import { catalogRoutes } from './catalog/routes';
import { settingsRoutes } from './catalog/settings-routes';
import { checkoutRoutes } from './checkout/routes';
import { demoCaptchaRoutes } from './core/demo-captcha';
import { desktopRoutes } from './core/desktop-routes';
import { registrationRoutes } from './core/registration-routes';
import { signInRoutes } from './core/sign-in-routes';
import { accessRoutes } from './database/access-routes';
import { connectionRoutes } from './database/connection-routes';
import { dashboardRoutes } from './database/dashboard-routes';
import { eventRoutes } from './database/event-routes';
import { grantRoutes } from './database/grant-routes';
import { pairingRoutes } from './database/pairing-routes';
import { photoEnhancementRoutes } from './editor/photo-enhancement';
import { editorRoutes } from './editor/routes';
import { feedbackRoutes } from './feedback/routes';
import { bindingRoutes } from './host/binding-routes';
import { localBackupRoutes } from './host/local-backup-routes';
import { setupRoutes } from './host/setup-routes';
import { inquiryRoutes } from './inquiry/routes';
import { labelPrintRoutes } from './label-print/routes';
import { localStorageRoutes } from './local-storage/routes';
import { paymentNoticeRoutes } from './payment-notices/routes';
import { payrollRoutes } from './payroll/routes';
import { priceTableRoutes } from './price-tables/routes';
import { productRiskRoutes } from './product-risk/routes';
import { promotionRoutes } from './promotions/routes';
import { purchaseRoutes } from './purchase/routes';
import { releaseRoutes } from './release/routes';
import { salesRoutes } from './sales/routes';
import { taxRoutes } from './sales/tax/routes';
import { savingRoutes } from './saving/routes';
import { scaleLabelRoutes } from './scale-labels/routes';
import type { Shop } from './shop';
import { staffRoutes } from './staff/routes';
import { teamRoutes } from './team/routes';
import { toolRoutes } from './tools/routes';

/** Every area's routes; the store's computer answers them as the server does. */
export const routes: ((app: FastifyInstance, shop: Shop) => void)[] = [
  signInRoutes,
  registrationRoutes,
  desktopRoutes,
  demoCaptchaRoutes,
  accountRoutes,
  accessRoutes,
  dashboardRoutes,
  grantRoutes,
  pairingRoutes,
  eventRoutes,
  connectionRoutes,
  bindingRoutes,
  setupRoutes,
  releaseRoutes,
  feedbackRoutes,
  inquiryRoutes,
  editorRoutes,
  photoEnhancementRoutes,
  savingRoutes,
  catalogRoutes,
  settingsRoutes,
  batchPriceRoutes,
  priceTableRoutes,
  labelPrintRoutes,
  purchaseRoutes,
  promotionRoutes,
  backupRoutes,
  localBackupRoutes,
  localStorageRoutes,
  salesRoutes,
  taxRoutes,
  paymentNoticeRoutes,
  checkoutRoutes,
  cashierRoutes,
  teamRoutes,
  toolRoutes,
  scaleLabelRoutes,
  productRiskRoutes,
  calendarRoutes,
  payrollRoutes,
  staffRoutes,
];
