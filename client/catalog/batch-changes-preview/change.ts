import type { BatchPriceChange } from '../../../contract/catalog';
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { $ } from '../../core/dom';
import { readBatchChanges, readBatchRule } from '../batch-changes-fields/request-values';
import { batch } from '../batch-changes-state/workspace';

/** Whether prices below cost are to be asked about: the computer's dialog has a tick for it, the phone a setting. */
export function validatesBelowCost(): boolean {
  return $<HTMLInputElement>('#batchRetailValidation')?.checked ?? inquiry.retailValidation();
}

/** The categories must still mean what they did when one of them was chosen. */
function categorySnapshot(): Pick<BatchPriceChange, 'expected_category_snapshot'> {
  const { category_snapshot: snapshot, category_snapshot_required: isRequired } = batch.metadata;
  if (snapshot) return { expected_category_snapshot: snapshot };
  if (isRequired === false) return {};
  throw new Error('分类资料还没有读完，请稍等几秒再预览');
}

/** What was filled in, for all chosen products. Throws with what is wrong or missing. */
export function buildBatchPriceChange(): BatchPriceChange {
  const changes = readBatchChanges();
  const rule = readBatchRule();
  if (Object.keys(changes).length === 0 && rule.linked_value === null && rule.retail_value === null) {
    throw new Error('请填写需要修改的信息');
  }
  const hasCategory = 'category_code' in changes || 'subcategory_code' in changes;
  return {
    barcodes: [...batch.selected],
    rule,
    changes,
    ...(hasCategory && categorySnapshot()),
    validate_below_cost: validatesBelowCost(),
  };
}
