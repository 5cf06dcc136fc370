import { editorDialog } from '../../core/navigation/product-editor';
import { startFeeCalculator } from './calculator';
import { calculatorDialog, presetsDialog } from './fee-field';
import { forgetTap, startFeeTaps } from './fee-taps';
import { startFeePresets } from './presets';
import { startFeeReuse } from './reuse';

/** What a shop pays on top of the cost: added up, kept, and used again for the next product. */
export function start(): void {
  const showNewPresets = startFeeCalculator();
  startFeePresets(showNewPresets);
  startFeeTaps();
  startFeeReuse();
  editorDialog()?.addEventListener('close', () => {
    forgetTap();
    presetsDialog()?.close();
    calculatorDialog()?.close();
  });
}
