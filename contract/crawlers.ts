import type { ResultRun } from './purchase';
import type { Id } from './values';

/** Wholesalers with an account of the shop's, and the name under which its identifier is sent. */
export const identifierNames = {
  vital: 'email',
  nini: 'username',
  compreahora: 'email',
  mondelez: 'phone',
  tokin: 'username',
  serenissima: 'email',
} as const;

export type AccountSupplier = keyof typeof identifierNames;

/** What a wholesaler keeps apart: stores, accounts or delivery areas. The first is meant where none is named. */
export const supplierBranches = {
  carrefour: ['Villa Rosa', 'Escobar', 'Tortuguitas', 'Maschwitz'],
  vital: ['Vital 在线'],
  nini: ['Nini 在线'],
  luvik: ['AMBA', 'Interior'],
} as const;

/** Wholesalers whose prices nobody can read yet: there is no logging in, no run and no schedule. */
export const suppliersWithoutReader: readonly string[] = [
  'compreahora',
  'mondelez',
  'tokin',
  'serenissima',
  'maxiconsumo',
];

/** What may be known of an account at a wholesaler: never its password. */
export interface CrawlerCredential {
  /** Complete: with an identifier and a password. */
  configured: boolean;
  identifier: string;
  has_password: boolean;
}

/** Sent to `credentials` of a wholesaler; without a password the stored one stays. */
export type CrawlerCredentialWrite = Partial<Record<(typeof identifierNames)[AccountSupplier], string>> & {
  password?: string;
};

/** Who asks for prices where no password is needed. */
export interface CrawlerContact {
  configured: boolean;
  name: string;
  tax_id: string;
  phone: string;
  email: string;
}

/** Sent to `crawlerContact`; an empty text leaves what is stored. */
export type CrawlerContactWrite = Omit<CrawlerContact, 'configured'>;

export interface LoginTest {
  message: string;
  success: boolean;
  /** The login couldn't be tried, so it's neither right nor wrong. */
  needs_attention: boolean;
}

/** Sent to `password-reveal`: the login of the account that is signed in. */
export interface PasswordRevealRequest {
  login_identifier: string;
  login_password: string;
}

export interface RevealedPassword {
  password: string;
  visible_seconds: number;
}

/** A page that the shop has added itself. */
export interface CustomCrawler {
  id: Id;
  /** Its key in runs, schedules and results. */
  supplier: string;
  name: string;
  url: string;
  /** The address without what nobody reads. */
  url_label: string;
  has_logo: boolean;
  /** Empty without one. */
  logo_url: string;
  /** Such as 价格 and 库存. */
  collected_fields: string[];
}

/** A shop's accounts at the wholesalers. */
export interface ShopAccounts {
  crawler_credentials: Record<AccountSupplier, CrawlerCredential>;
  crawler_contact: CrawlerContact;
}

export interface CrawlerOverview extends ShopAccounts {
  /** By the wholesaler's key: of all its branches the latest. */
  latest_runs: Partial<Record<string, ResultRun>>;
  custom_crawlers: CustomCrawler[];
}

export const crawlerPaths = {
  /** Alone the overview; followed by a wholesaler's key and one of `crawlerParts`. */
  crawlers: '/api/crawlers',
  crawlerContact: '/api/crawlers/carrefour/contact',
  /** Takes a form with `name`, `url`, `rule` and, if there is one, `logo`; followed by the page's id to remove it. */
  customCrawlers: '/api/custom-crawlers',
  ruleTemplate: '/api/custom-crawlers/rule-template',
  /** Followed by a wholesaler's key: stands in for its website while its prices are invented. */
  demoWebsites: '/demo-wholesaler',
} as const;

export const crawlerParts = {
  /** GET and PUT. */
  credentials: '/credentials',
  /** POST without a body. */
  loginTest: '/login-test',
  passwordReveal: '/password-reveal',
  /** A file, also of pages that the shop has added. Asked for without the headers of a store, it takes `resource_id`. */
  logic: '/logic',
} as const;
