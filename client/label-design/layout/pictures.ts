import type { LabelLayout } from '../../../contract/label-layout';
import { separateFrames } from './frames';
import { sampleProduct } from './product-fields';

export type LabelDrawing = NonNullable<Window['VarnoLabelDrawing']>;
type LabelPicture = ReturnType<LabelDrawing['draw']>;

export function labelDrawing(): LabelDrawing {
  const { VarnoLabelDrawing: drawing } = window;
  if (!drawing) throw new Error('价签绘制没有载入，请刷新页面后重试。');
  return drawing;
}

/** A label of a product that no shop has, dot for dot as it will be printed. */
export function drawSample(layout: LabelLayout): LabelPicture {
  const drawing = labelDrawing();
  const objects = separateFrames(layout.objects);
  return drawing.draw({ ...layout, objects }, drawing.fields({ product: sampleProduct }));
}
