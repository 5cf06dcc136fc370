import type { ColumnInputs } from '../../ui/columns/setting-rows';
import { defaultColumnColor, defaultInquiryColumnFontSize, orderVersions } from '../columns/columns';
import {
  columnLabel,
  validHeaderFontSize,
  validInquiryColumnColor,
  validInquiryColumnFontSize,
} from '../columns/preferences';
import type { InquiryColumn, InquiryTablePreferences } from '../services';

/** Makes new preferences out of what stands in the settings form. */

interface SettingsHost {
  readonly isPhone: boolean;
  readonly isNarrow: boolean;
}

export interface SettingsInputs {
  readonly headerFontSize: string;
  /** Null without a switch for it. */
  readonly showPreviewDecimals: boolean | null;
  /** In their new order. */
  readonly columns: readonly Omit<ColumnInputs, 'width'>[];
}

export function effectiveInquiryColumnFontSize({ key, fontSize }: InquiryColumn, isNarrow: boolean): number {
  return validInquiryColumnFontSize(fontSize) ?? defaultInquiryColumnFontSize(key, isNarrow);
}

function changedColumn(
  column: InquiryColumn,
  inputs: Omit<ColumnInputs, 'width'>,
  { isPhone, isNarrow }: SettingsHost,
): InquiryColumn {
  const usualSize = defaultInquiryColumnFontSize(column.key, isNarrow);
  const size = validInquiryColumnFontSize(inputs.fontSize);
  return {
    ...column,
    visible: inputs.visible,
    label: (!isPhone && columnLabel(inputs.label)) || column.label,
    // The usual size follows the style sheet; an emptied field is a wish for exactly that size.
    fontSize: size === usualSize ? null : (size ?? usualSize),
    color: validInquiryColumnColor(inputs.color) ?? defaultColumnColor,
    bold: inputs.bold,
  };
}

/** Fails, with a message for the user, when nothing would be left to see. */
export function preferencesFromInputs(
  current: InquiryTablePreferences,
  inputs: SettingsInputs,
  host: SettingsHost,
): InquiryTablePreferences {
  const known = new Map<string, InquiryColumn>(current.columns.map((column) => [column.key, column]));
  const columns = inputs.columns.flatMap((each) => {
    const column = known.get(each.key);
    return column ? changedColumn(column, each, host) : [];
  });
  if (!columns.some(({ visible }) => visible)) throw new Error('请至少勾选一列，否则列表里看不到商品。');
  return {
    orderVersion: host.isPhone ? orderVersions.phone : orderVersions.desktop,
    headerFontSize: validHeaderFontSize(inputs.headerFontSize, 16),
    bodyFontSize: current.bodyFontSize,
    showPreviewDecimals: inputs.showPreviewDecimals ?? !host.isPhone,
    columns,
  };
}
