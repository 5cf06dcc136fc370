import type { SupplierListReply, SupplierRecord } from '../../../contract/suppliers';
import { services } from '../../core/services';
import { productPlace } from '../../core/sessions/product-place';
import type { SupplierCatalogContext, SupplierDirectory } from '../services';

/** The shop's suppliers as the settings show them: what is on screen, and what is going on. */

interface DirectoryState {
  /** Raised by every opening, every reading and every letter that is typed: an answer from before no longer counts. */
  reading: number;
  /** The database and account that the page was opened for; null before. */
  place: string | null;
  /** All that match the search, in the order of this device. */
  list: SupplierListReply | null;
  /** The first on screen. */
  offset: number;
  isReading: boolean;
  /** The form of a new supplier opens once its number is known. */
  isNumbering: boolean;
  /** The list comes from this device: the database hasn't answered. */
  isCopy: boolean;
  /** Nobody knows what became of the last change: the list is read before anything else is changed. */
  isOutcomeUnknown: boolean;
  isWriting: boolean;
  /** In the open form; a new one has no id. */
  edited: SupplierRecord | null;
}

export const directory: DirectoryState = {
  reading: 0,
  place: null,
  list: null,
  offset: 0,
  isReading: false,
  isNumbering: false,
  isCopy: false,
  isOutcomeUnknown: false,
  isWriting: false,
  edited: null,
};

const configuration = { canManage: (): boolean => false, contextKey: (): string => '' };

function configureDirectory(options: Partial<typeof configuration>): void {
  Object.assign(configuration, options);
}

/** Another way to the same database changes nothing here. */
export const presentDirectoryPlace = (): string => productPlace(configuration.contextKey());

/** What is on screen is still what the user works with. */
export const isDirectoryValid = (): boolean => directory.place !== null && directory.place === presentDirectoryPlace();

export const mayManageSuppliers = (): boolean => isDirectoryValid() && !directory.isCopy && configuration.canManage();

/** The order is this device's own: it can be changed while only a copy of the list is there. */
export function mayArrangeSuppliers(): boolean {
  if (!isDirectoryValid() || !directory.list?.resource || directory.isWriting || directory.edited) return false;
  if (!directory.isCopy) return !directory.isOutcomeUnknown && mayManageSuppliers();
  const context = window.VarnoCatalogReference?.context();
  return Boolean(context?.key && context.resource && !context.denied) && services.hasSupplierRight();
}

/** A change can begin. */
export const canChangeSuppliers = (): boolean =>
  mayManageSuppliers() && !directory.isWriting && !directory.isOutcomeUnknown;

function catalogContext(): SupplierCatalogContext {
  const { edited, list } = directory;
  const valid = isDirectoryValid();
  return {
    resource: list?.resource ?? '',
    catalogVersion: list?.catalog_version ?? 0,
    valid,
    canManage: canChangeSuppliers(),
    key: configuration.contextKey(),
    target: valid && edited?.id ? { ...edited } : null,
  };
}

type DirectoryPage = Required<Pick<SupplierDirectory, 'openManage' | 'refreshCatalogSuppliers'>>;

/** The suppliers of the product in the editor take their members' places in it, so it isn't frozen. */
export function publishDirectory(page: DirectoryPage): void {
  window.VarnoSupplierDirectory = {
    ...page,
    catalogContext,
    configure: configureDirectory,
    load: async () => {},
    reset: () => {},
    applyTo: () => {},
    captureDraft: () => () => {},
    handlesEditor: () => false,
  };
}
