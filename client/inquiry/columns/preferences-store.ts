/*
 * Reads and writes the table preferences of the current account, with the host deciding between
 * phone and desktop defaults. What is read passes through tablePreferencesFrom, so callers get
 * complete preferences even when nothing is stored.
 */
import { isAndroidInquiryClient } from '../../core/host/mode';
import { currentUser } from '../../core/rights/scoped-identity';
import { state } from '../../core/state';
import { readJson, writeJson } from '../../core/storage';
import type { InquiryTablePreferences } from '../services';
import { defaultTablePreferences } from './columns';
import { tablePreferencesFrom } from './preferences';

/** Each account keeps its own; the sign-in page finds the last user by these keys. */
export function inquiryTablePreferenceKey(): string {
  // Without a user, or with an empty number, the key ends in local.
  return `lumatraInquiryTable:${currentUser()?.user_number || 'local'}`;
}

export function defaultInquiryTablePreferences(): InquiryTablePreferences {
  return defaultTablePreferences(isAndroidInquiryClient());
}

export function readInquiryTablePreferences(): InquiryTablePreferences {
  return tablePreferencesFrom(readJson(inquiryTablePreferenceKey()), isAndroidInquiryClient());
}

export function currentTablePreferences(): InquiryTablePreferences {
  // Storage is read just when state holds nothing; later calls share that same object until state
  // is given another.
  state.inquiryTablePreferences ??= readInquiryTablePreferences();
  return state.inquiryTablePreferences;
}

/** Answers whether the device has kept them. */
export function storeTablePreferences(preferences: InquiryTablePreferences): boolean {
  return writeJson(inquiryTablePreferenceKey(), preferences);
}

/**
 * Never below 1, even when each column is hidden.
 */
export const visibleColumnCount = ({ columns }: InquiryTablePreferences): number =>
  Math.max(1, columns.filter(({ visible }) => visible).length);
