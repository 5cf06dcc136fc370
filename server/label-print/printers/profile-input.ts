/*
 * Reads a printer's settings from a request and refuses paper, fonts or a layout outside their
 * limits. The layout and the target are read first, because together they decide how large the
 * paper may be.
 */
import type { LabelPaper, ProfileDraft } from '../../../contract/label-print';
import { invalidInput } from '../../requests/errors';
import type { Fields } from '../../requests/input';
import { layoutOf } from './layout-input';

/** A4 is for sheets of several labels. */
const longestLabel = 210;
const longestSheet = 297;

export function profileDraft(fields: Fields): ProfileDraft {
  // With a layout, a Windows queue may have sheets of up to 297 mm. A phone's printer, or any
  // profile without a layout, ends at 210.
  const layout = fields.has('design_layout') ? layoutOf(fields.record('design_layout')) : undefined;
  const target_kind = fields.oneOf('target_kind', ['WINDOWS_QUEUE', 'ANDROID_BLUETOOTH'], '请选择输出设备');
  // A missing queue name or Bluetooth address is no error here: the profile can be saved
  // unfinished, and `whyBlocked` in profiles.ts keeps it from printing if its target needs the one
  // that is missing.
  return {
    id: fields.text('id', { pattern: /^[\w-]{1,100}$/ }),
    target_kind,
    target_device_id: fields.text('target_device_id', { max: 200, message: '请选择输出设备' }),
    queue_name: fields.optionalText('queue_name', { max: 200 }) ?? '',
    protocol: fields.oneOf('protocol', ['TSPL', 'CPCL', 'WINDOWS_GDI', 'UNCONFIGURED']),
    bluetooth_address: fields.optionalText('bluetooth_address', { pattern: /^([\da-f]{2}:){5}[\da-f]{2}$/i }) ?? '',
    paper: paperOf(fields.record('paper'), layout && target_kind === 'WINDOWS_QUEUE' ? longestSheet : longestLabel),
    fonts: fontsOf(fields.record('fonts')),
    ...(layout && { design_layout: layout }),
  };
}

function paperOf(paper: Fields, longest: number): LabelPaper {
  const side = (name: string, called: string): number =>
    paper.number(name, { min: 10, max: longest, message: `${called}应为10至${longest}毫米。` });
  const detection = paper.oneOf('detection', ['continuous', 'gap', 'black_mark'], '请选择纸张样式。');
  const sizes = { width_mm: side('width_mm', '标签宽度'), height_mm: side('height_mm', '标签高度') };
  const margin_mm = paper.number('margin_mm', { min: 0, max: 20, message: '边距应为0至20毫米。' });
  // The margin is taken from both sides, so the shorter one decides: on 40 × 30 mm a margin of 14
  // leaves 2 mm, and 15 is refused.
  if (margin_mm * 2 >= Math.min(sizes.width_mm, sizes.height_mm))
    throw invalidInput('边距太大，标签上没有地方可以打印。', 'margin_mm');
  // Asked for only where the paper isn't continuous. Otherwise a gap that was sent is dropped, and
  // so can't change the version, which is reckoned from the draft.
  const gap = { min: 0, max: 20, message: '标签间隙应为0至20毫米。' };
  return {
    ...sizes,
    margin_mm,
    dpi: resolutionOf(paper),
    orientation: paper.oneOf('orientation', ['portrait', 'landscape'], '请选择打印方向。'),
    detection,
    ...(detection !== 'continuous' && { gap_mm: paper.number('gap_mm', gap) }),
  };
}

function resolutionOf(paper: Fields): number {
  const dpi = paper.number('dpi', { message: '请选择打印机的分辨率。' });
  // Another number, such as 250, gets the same words as a missing one.
  if (![203, 300, 600].includes(dpi)) throw invalidInput('请选择打印机的分辨率。', 'dpi');
  return dpi;
}

function fontsOf(fonts: Fields): ProfileDraft['fonts'] {
  // Text fields of the ready layouts go no lower than 4 either.
  const size = { min: 4, max: 72, message: '字号应为4至72。' };
  return {
    name: fonts.number('name', size),
    price: fonts.number('price', size),
    specification: fonts.number('specification', size),
  };
}
