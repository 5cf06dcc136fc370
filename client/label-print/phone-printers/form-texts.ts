/*
 * Holds what the form offers and says for each kind of printer: label sizes, starting settings,
 * sentences on its state and hints. The functions only look up these tables by printer model,
 * paper style or whether the settings are saved. They read no page state, so the caller has to
 * pass in what it knows.
 */
import { labelRolls } from '../../../contract/label-layout';
import type { PrinterModel } from './model';

type Roll = readonly [width_mm: number, height_mm: number];

/** Of paper without gaps, every label takes as much as it needs. */
const builtinRolls: readonly Roll[] = [
  [58, 25],
  [58, 32],
  [58, 35],
  [58, 45],
  [48, 30],
  [40, 30],
];
/**
 * 40 × 30 is put ahead of the shared rolls; it is also the size the form fills in when none is
 * given.
 */
const beltRolls: readonly Roll[] = [[40, 30], ...labelRolls];

export const rollsFor = (printer: PrinterModel | 'computer'): readonly Roll[] =>
  printer === 'builtin' ? builtinRolls : beltRolls;

/** Most printers for the belt speak TSPL at 203 dots; who sees garbled paper reads in the form what to change. */
const settings = {
  builtin: {
    ...{ lpWidth: 58, lpHeight: 35, lpMargin: 0, lpOrientation: 'portrait', lpDpi: 203 },
    ...{ lpDetection: 'continuous', lpGap: 0, lpProtocol: 'TSPL' },
  },
  hm_a300: { lpProtocol: 'CPCL', lpDpi: 203 },
  other: { lpProtocol: 'TSPL', lpDpi: 203 },
} as const;

/**
 * The type parameter keeps the exact settings of the model, so a caller can read lpMargin from
 * 'builtin' but not from 'other'.
 */
export const settingsOf = <Model extends PrinterModel>(model: Model): (typeof settings)[Model] => settings[model];

/**
 * The first sentence of a pair is for settings not saved yet, the second for saved ones.
 */
const states = {
  builtin: ['本机自带的打印机，放好纸就能打印。', '本机自带的打印机，放好纸就能打印。'],
  hm_a300: ['已认出型号，选好标签纸就能打印。', '已认出型号，设置已保存。'],
  other: ['选好标签纸，保存后就能打印。', '设置已保存。'],
  computer: ['由店里的电脑打印。', '由店里的电脑打印。'],
} as const;

export const stateSentence = (printer: PrinterModel | 'computer', isSaved: boolean): string =>
  states[printer][isSaved ? 1 : 0];

const languageHints = {
  builtin: '本机打印机的打印方式已经设好，不用选择。',
  hm_a300: 'HM-A300 / HM-A300L 厂家资料：CPCL · 203 DPI。请核对自检页，纸张尺寸和检测方式按实际标签设置。',
  other: '请按打印机自检页选择实际协议，填写纸张尺寸和检测方式，再保存设置。',
} as const;

/**
 * The advice to try another protocol is left out for the built-in printer, whose protocol field is
 * hidden.
 */
export const languageHint = (model: PrinterModel): string =>
  `${languageHints[model]}${model === 'builtin' ? '' : '打出来是乱码时，换另一种打印方式。'}`;

const paperHints: Readonly<Record<string, string>> = {
  gap: '标签之间有空隙，打印机靠它找到下一张。',
  continuous: '整卷没有空隙，打印机按标签的高度走纸。',
  black_mark: '纸背面有黑条，打印机靠它找到下一张。',
};

/**
 * An empty or unknown style gets the general request to look at the paper.
 */
export const paperHint = (style: string): string => paperHints[style] ?? '看一下打印机里的纸是哪一种。';
