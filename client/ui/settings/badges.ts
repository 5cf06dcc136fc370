/*
 * Gives a settings card its badge: a palette and, where there is one, an icon name. badgeOf asks
 * keyOf for the card's key and looks that up in the table; a card without an entry gets a plain
 * blue badge. The two icon fields differ in force: one replaces a drawing the card brought along,
 * the other gives way to it.
 */
import type { IconName } from '../look/icons';

type Palette = 'wine' | 'gold' | 'jade' | 'lavender' | 'blue' | 'teal' | 'peach';

interface Badge {
  readonly palette: Palette;
  /** Takes the place of whatever the card shows itself. */
  readonly icon?: IconName;
  /** Only for a card without a badge of its own. */
  readonly spareIcon?: IconName;
}

const badges: Partial<Record<string, Badge>> = {
  accountAvatarDetails: { palette: 'peach', icon: 'portrait' },
  cameraQrSettings: { palette: 'peach', icon: 'scanQr' },
  accountStorageCard: { palette: 'peach', icon: 'shelf' },
  databaseConnectionRecordsInline: { palette: 'peach', icon: 'history' },
  password: { palette: 'wine', icon: 'lock' },
  storeStaffAccessCard: { palette: 'wine', icon: 'team' },
  cashFloatSettings: { palette: 'wine', spareIcon: 'cash' },
  productSalesQuerySetting: { palette: 'wine', icon: 'sales' },
  terminalAccessCard: { palette: 'gold', icon: 'phone' },
  storeDeviceListCard: { palette: 'gold', icon: 'host' },
  legacyPaymentSettings: { palette: 'gold', spareIcon: 'filePlus' },
  accountUsernameDetails: { palette: 'lavender', icon: 'person' },
  categoryShortcutSettings: { palette: 'lavender' },
  touch: { palette: 'lavender', icon: 'speaker' },
  storeDeviceAddCard: { palette: 'lavender', icon: 'plus' },
  accountFeedbackCard: { palette: 'blue', icon: 'pen' },
  databaseSetupGuide: { palette: 'blue', icon: 'overview' },
  databaseAuthorizeOtherDevices: { palette: 'blue', icon: 'link' },
  databaseAccessCard: { palette: 'jade', icon: 'data' },
  handheld: { palette: 'jade', icon: 'scan' },
  openAppFontSize: { palette: 'teal', icon: 'word' },
};

/**
 * Cards that share another card's badge: appDisplaySettings is looked up as openAppFontSize and so
 * comes out teal with the word icon.
 */
const borrowed: Partial<Record<string, string>> = {
  appDisplaySettings: 'openAppFontSize',
  accountProfileDetails: 'accountUsernameDetails',
};

/**
 * An id wins over the classes, so the class and label checks are reached only by cards without an
 * id. A card that gains an id therefore needs an entry under that id, or it falls back to blue.
 */
function keyOf(card: Element): string {
  if (card.id) return borrowed[card.id] ?? card.id;
  if (card.matches('.account-security-details')) return 'password';
  if (card.matches('.sunmi-handheld-setting')) return 'handheld';
  return card.getAttribute('aria-labelledby') === 'interactionFeedbackTitle' ? 'touch' : '';
}

export const badgeOf = (card: Element): Badge => badges[keyOf(card)] ?? { palette: 'blue' };
