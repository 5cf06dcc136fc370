import { CannotStart } from './options';

/** What differs between a shop's server, a demonstration and a test; read once from the environment. */
export interface ServerSettings {
  /** What people type to reach a server behind a proxy, such as https://pos.example.com; empty without one. */
  publicUrl: string;
  /** The address service for provinces and districts; empty: the server's own short list. */
  georefUrl: string;
  /** Where shopkeepers sign in at the tax agency; empty: the address that the pages know. */
  arcaUrl: string;
  /** Where the payment provider keeps its customers' pictures, such as pictures.example.com; empty: none are fetched. */
  paymentPicturesDomain: string;
  /** The captcha of the login page; without a site key none is asked for. */
  turnstile: { siteKey: string; secret: string; verifyUrl: string };
  /** The one place on this computer or its network whose pages shops may add as a source of prices; empty: none. */
  localPagesOrigin: string;
  /** Begins with a shop and its people; without them the first visitor sets the server up. */
  demoShop: boolean;
  /** Offers `/__test/…`, with which a journey switches the database host and breaks chosen paths. */
  testControls: boolean;
}

export function readSettings(environment: NodeJS.ProcessEnv = process.env): ServerSettings {
  return {
    publicUrl: readOrigin('PUBLIC_URL', environment.PUBLIC_URL),
    georefUrl: environment.GEOREF_URL ?? '',
    arcaUrl: readArcaUrl(environment.ARCA_URL),
    paymentPicturesDomain: environment.PAYMENT_PICTURES_DOMAIN ?? '',
    turnstile: {
      siteKey: environment.TURNSTILE_SITE_KEY ?? '',
      secret: environment.TURNSTILE_SECRET ?? '',
      verifyUrl: environment.TURNSTILE_VERIFY_URL ?? '',
    },
    localPagesOrigin: readOrigin('LOCAL_PAGES_URL', environment.LOCAL_PAGES_URL),
    demoShop: environment.DEMO_SHOP !== '0',
    testControls: environment.TEST_CONTROLS === '1',
  };
}

function readOrigin(name: string, value = ''): string {
  if (value === '') return '';
  const url = URL.canParse(value) ? new URL(value) : undefined;
  if (!url || !/^https?:$/.test(url.protocol) || url.pathname + url.search + url.hash !== '/')
    throw new CannotStart(`${name} must be an address like https://pos.example.com, not "${value}".`);
  return url.origin;
}

/** The page makes a link of it. */
function readArcaUrl(value = ''): string {
  if (value !== '' && !(URL.canParse(value) && new URL(value).protocol === 'https:'))
    throw new CannotStart(`ARCA_URL must be an address that begins with https://, not "${value}".`);
  return value;
}
