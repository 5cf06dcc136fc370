import type { SalaryTarget } from '../../payroll/services';
import type { SalesTarget } from '../../sales/services';
import type { TeamTarget } from '../../team/services';
import type { RateTarget } from '../../tools/services';
import type { ManagementTarget, PurchaseTarget } from '../initial-state';
import type { ScopedCapabilityRuntime } from '../rights/capabilities';

/** Pages of the tools area; the exchange rates have three of their own. */
export type ToolsTarget = 'rate' | 'boxCalculator' | 'calendar' | 'priceTableImport' | 'scaleTracking' | 'productRisk';

/** Panes of the shared settings panel. */
export type SettingsPane = 'profile' | 'system' | 'catalog' | 'staff' | 'tutorial' | 'crawler' | 'history';

/**
 * What the main page's frame offers its areas. The openers take any text, correct it to a page that the account may
 * see, and fail with the error of that page's load.
 */
declare module '../services' {
  interface Services {
    /** Shows the tab, and loads it unless told not to. */
    switchTab(tab: string, options?: { load?: boolean }): Promise<void>;
    loadVisiblePanel(panel: string, target?: string | null): Promise<void>;
    /** Reports why a tab could not be loaded. */
    handleTabLoadFailure(tab: string, error: unknown): void;
    /** True when the checkout may open; says why not, unless the caller has lost interest. */
    ensureDatabaseConnectionBeforeCheckout(isWanted?: () => boolean): Promise<boolean>;
    /** Whether the view on screen belongs to an area with pages of its own. */
    setSubpageDetailShell(active: boolean): void;
    consumeNativeBackNavigation(): boolean;

    openManagement(target?: ManagementTarget | 'staff' | 'account' | 'version' | (string & {})): Promise<void>;
    openTeam(target?: TeamTarget | (string & {})): Promise<void>;
    openSalary(target?: SalaryTarget | (string & {})): Promise<void>;
    openPurchase(target?: PurchaseTarget | (string & {})): Promise<void>;
    openTools(target?: ToolsTarget | (string & {})): Promise<void>;
    openRate(target?: RateTarget | (string & {})): Promise<void>;
    /** `preserveDocuments` keeps the phone's list of documents as the user left it. */
    openSales(target?: SalesTarget | (string & {}), options?: { preserveDocuments?: boolean }): Promise<void>;
    activateSettingsPanel(pane: string): void;

    scopedCapabilityRuntime: ScopedCapabilityRuntime;
    /** The account has a store of its own to search in. */
    hasOwnPosBinding(): boolean;
    logoutCurrentUser(): Promise<void>;
  }
}
