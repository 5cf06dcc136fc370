import { services } from '../core/services';

/** Whose wholesalers and prices the server tells of; empty while the page is still finding out. */
export const presentShop = (): string => services.currentScopedIdentity().resource_id;
