/*
 * Fills the settings form with what is known of the shop's accounts, and saves a card followed by
 * a login test. What is known lives in the store of shop accounts; the answer to a save is written
 * there, and `showAccounts` draws the form from it. Which fields were typed in is held in one
 * module-wide set that `fill` respects, so a save or a new opening has to clear entries before it
 * can overwrite those fields. Wholesalers with a login save credentials, the rest save the shared
 * contact.
 */
import {
  type AccountSupplier,
  type CrawlerContact,
  type CrawlerContactWrite,
  type CrawlerCredential,
  type CrawlerCredentialWrite,
  crawlerParts,
  crawlerPaths,
  type LoginTest,
} from '../../../contract/crawlers';
import type { Dashboard } from '../../../contract/database';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $, setOptionalTextContent } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { presentShop } from '../present-shop';
import { accountSuppliers, isAccountSupplier, supplierCredentialFields, wholesalerCards } from '../wholesalers';
import { renderGists } from './latest-runs';
import { clearSupplierRevealedPassword } from './password-reveal';
import { keepShopAccounts, shopAccounts } from './shop-accounts';

/** The shop's accounts at the wholesalers: what is known of them, and saving them. */

const contactFields = ['name', 'tax_id', 'phone', 'email'] as const;
/**
 * The words go straight after "请填写", which is why the one beginning with Latin letters brings its
 * own space.
 */
const contactWords = { name: '姓名', tax_id: ' CUIT 或 DNI', phone: '电话', email: '邮箱' } as const;

/** Fields that the user has changed since they were last filled. Whatever arrives later leaves them alone. */
let typed = new WeakSet<EventTarget>();

/**
 * The input element itself is remembered, not its name. A form that is drawn again has new
 * elements, and these count as untouched.
 */
export function rememberTyping({ target }: Event): void {
  if (target) typed.add(target);
}

/**
 * Looks only inside the settings form and gives null where the field isn't drawn; the helpers
 * below then do nothing or take an empty text.
 */
const field = (name: string): HTMLInputElement | null => $<HTMLInputElement>(`#settingsForm input[name="${name}"]`);
const typedIn = (name: string): string => field(name)?.value ?? '';

function fill(name: string, value: string): void {
  const input = field(name);
  if (input && !typed.has(input)) input.value = value;
}

function tellWhetherStored(isStored: boolean | undefined, ...names: readonly string[]): void {
  // Shown in an empty field, the hint tells that saving it empty keeps the stored value. Without a
  // stored value the hint is taken away again.
  for (const name of names) field(name)?.setAttribute('placeholder', isStored ? '留空表示不修改' : '');
}

/** The password is never shown back. */
function fillAccount(supplier: AccountSupplier, identifier: string | undefined): void {
  // An undefined identifier leaves the field as it is, an empty one clears it. The password is
  // cleared in both cases, unless the user has typed in it.
  const { identity, password } = supplierCredentialFields[supplier];
  if (identifier !== undefined) fill(identity, identifier);
  fill(password, '');
}

const contactStatus = ({ configured }: CrawlerContact): string =>
  configured ? 'Carrefour 联系资料已保存' : '尚未保存 Carrefour 联系资料';
const credentialStatus = ({ configured }: CrawlerCredential): string => (configured ? '凭据已保存' : '凭据尚未配置');

export function showAccounts(): void {
  const { crawler_contact: contact, crawler_credentials: credentials } = shopAccounts();
  clearSupplierRevealedPassword();
  // Unknown and not configured differ: without a contact the status is empty, with one that isn't
  // configured it says so.
  setOptionalTextContent('profileStatus', contact ? contactStatus(contact) : '');
  for (const name of contactFields) fill(name, contact?.[name] ?? '');
  tellWhetherStored(contact?.configured, ...contactFields);
  for (const supplier of accountSuppliers) {
    const credential = credentials?.[supplier];
    const { id = '' } = wholesalerCards.find(({ key }) => key === supplier)?.status ?? {};
    setOptionalTextContent(id, credential ? `${services.supplierLabel(supplier)} ${credentialStatus(credential)}` : '');
    // Without a known credential the field is emptied, so an identifier from an earlier filling
    // doesn't stay behind.
    fillAccount(supplier, credential?.identifier ?? '');
    tellWhetherStored(credential?.has_password, supplierCredentialFields[supplier].password);
  }
  renderGists();
}

export function fillSettings(dashboard: Dashboard): void {
  showAccounts();
  services.renderOwnDatabaseStatus(dashboard);
}

const pathOf = (supplier: string, part: string): string =>
  `${crawlerPaths.crawlers}/${encodeURIComponent(supplier)}${part}`;

/** Whoever opens the page finds what is stored, not what somebody has left half typed, perhaps for another shop. */
export async function loadSavedSupplierIdentities(): Promise<void> {
  // Must come before `showAccounts`, whose fills would otherwise pass over the fields still marked
  // as typed in.
  typed = new WeakSet();
  showAccounts();
  // Taken before the requests and asked after each answer, because another shop may have been
  // chosen meanwhile and this answer would then fill in the wrong account.
  const isSameShop = holdCurrent(presentShop);
  await Promise.all(
    accountSuppliers.map(async (supplier) => {
      // Caught for each wholesaler by itself, so one that can't be read neither stops the others
      // nor makes the whole load fail.
      try {
        const { identifier } = await services.api<CrawlerCredential>(pathOf(supplier, crawlerParts.credentials));
        // An empty identifier becomes undefined, which leaves what `showAccounts` has just put in
        // the field.
        if (isSameShop()) fillAccount(supplier, identifier || undefined);
      } catch {
        // The card keeps what is known of it; saving tells what is wrong.
      }
    }),
  );
}

const put = <Saved>(path: string, body: CrawlerContactWrite | CrawlerCredentialWrite): Promise<Saved> =>
  services.api<Saved>(path, { method: 'PUT', json: body });

async function saveContact(): Promise<void> {
  const contact: CrawlerContactWrite = {
    name: typedIn('name').trim(),
    tax_id: typedIn('tax_id').trim(),
    phone: typedIn('phone').trim(),
    email: typedIn('email').trim(),
  };
  // The first gap in the order of `contactFields`; the error names that one alone, even if several
  // are empty.
  const missing = contactFields.find((part) => !contact[part]);
  // Later an empty field leaves what is stored.
  if (missing && !shopAccounts().crawler_contact?.configured) throw missingField(missing, contactWords[missing]);
  const saved = await put<CrawlerContact>(crawlerPaths.crawlerContact, contact);
  keepShopAccounts({ ...shopAccounts(), crawler_contact: saved });
  // Once saved, the fields are no longer the user's draft, and the next filling may write to them.
  forgetTyping(...contactFields);
}

async function saveCredentials(supplier: AccountSupplier): Promise<void> {
  const { identity, password, key } = supplierCredentialFields[supplier];
  const identifier = typedIn(identity).trim();
  // Not trimmed, unlike the identifier: spaces can be part of a password, so " clave " is sent as
  // typed.
  const secret = typedIn(password);
  if (!identifier) throw missingField(identity, '登录账号');
  const { crawler_credentials: known } = shopAccounts();
  // An empty password passes only if one is known to be stored. The body then leaves it out,
  // instead of sending an empty one.
  if (!secret && !known?.[supplier].has_password) throw missingField(password, '登录密码，第一次保存时需要它');
  // `key` is the name that this wholesaler's identifier has in the request, such as "email" for
  // one and another name elsewhere.
  const saved = await put<CrawlerCredential>(pathOf(supplier, crawlerParts.credentials), {
    [key]: identifier,
    ...(secret && { password: secret }),
  });
  // It holds although the login test, after which the dashboard is read again, may fail.
  if (known) known[supplier] = saved;
  clearSupplierRevealedPassword();
  // Forgetting comes before the fill: `fill` skips typed fields, and the password would stay on
  // the page after saving.
  forgetTyping(identity, password);
  fill(password, '');
}

/**
 * Returned, not thrown, so that the callers' own `throw` shows them ending there. The cursor is
 * put in the field on the way.
 */
function missingField(name: string, word: string): Error {
  field(name)?.focus();
  return new Error(`请填写${word}。`);
}

function forgetTyping(...names: readonly string[]): void {
  for (const name of names) {
    const input = field(name);
    if (input) typed.delete(input);
  }
}

/** The wholesaler's own website is asked, which may be slow. */
const loginTestLimitMs = 90_000;

type TestResult = 'passed' | 'failed' | 'untried';

function showTest(supplier: string, message: string, result: TestResult): void {
  const line = $(`[data-login-test="${supplier}"]`);
  if (line) {
    line.textContent = message;
    // Both classes are set at each call, so an earlier result doesn't linger. An untried login
    // removes both, and its notice isn't an error either.
    line.classList.toggle('is-passed', result === 'passed');
    line.classList.toggle('is-failed', result === 'failed');
  }
  services.notice(message, result === 'failed');
}

/** Saves what the card says, and tries whether the wholesaler accepts it. */
export async function saveSupplierFromCard(supplier: string, button: HTMLButtonElement): Promise<void> {
  // Remembered because the text changes twice on the way; `finally` puts it back however the save
  // ends.
  const label = button.textContent;
  button.disabled = true;
  button.textContent = '正在保存…';
  try {
    // Anything that isn't an account supplier saves the contact fields, whatever its name is.
    if (isAccountSupplier(supplier)) await saveCredentials(supplier);
    else await saveContact();
    button.textContent = '正在测试…';
    // Asked after the save has succeeded, and without a body: the test goes by what is stored, not
    // by what the form holds.
    const { message, success, needs_attention } = await services.api<LoginTest>(
      pathOf(supplier, crawlerParts.loginTest),
      { method: 'POST', changesNothing: true, answerLimitMs: loginTestLimitMs },
    );
    // `success` is looked at first; only without it does `needs_attention` separate a login that
    // couldn't be tried from one that was refused.
    showTest(supplier, message, success ? 'passed' : needs_attention ? 'untried' : 'failed');
    // Has its own catch. Otherwise a dashboard that can't be read would land below and overwrite
    // the login's result with a failure.
    await services.loadDashboard().catch(showFailure);
  } catch (error) {
    // Missing fields, failed saves and failed tests all end here, on the card's own line. After a
    // failed test what was saved stays saved.
    showTest(supplier, connectionErrorText(error), 'failed');
  } finally {
    button.disabled = false;
    button.textContent = label;
  }
}
