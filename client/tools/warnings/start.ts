import { $ } from '../../core/dom';
import { showUnreadLine } from '../../ui/look/unread';
import { loadConfiguration } from './configuration';
import { followDates } from './date-limits';
import { followForm } from './form';
import { followLookup } from './lookup';
import { followOwnReports } from './own-reports';
import { followRiskDialogs } from './risk-dialogs';
import { followSending } from './sending';
import { followViews } from './views';

const firstLoadMs = 800;

let activation: Promise<void> | null = null;

/** An opening without a network doesn't count: the form would stay without choices. */
function activate(): Promise<void> {
  activation ??= loadConfiguration().catch((error: unknown) => {
    activation = null;
    showUnreadLine($('#productRiskIssueOptions'), '选项没有读取成功', error, activate);
    throw error;
  });
  return activation;
}

/** Faulty goods that other shops have met. */
export function start(): void {
  if (!window.LumatraAppBridge) return;
  activation = null;
  followViews();
  followLookup();
  followOwnReports();
  followDates();
  followForm();
  followSending();
  followRiskDialogs();
  window.LumatraProductRisk = { activate, refreshBadge: loadConfiguration };
  // Whoever opens the page without a network is told so then.
  setTimeout(() => loadConfiguration().catch(() => {}), firstLoadMs);
}
