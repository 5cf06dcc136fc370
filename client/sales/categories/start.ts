import { provideCategoryLoading } from './loading';

/** Sales by category. Runs once, when the markup is there. */
export function startCategories(): void {
  provideCategoryLoading();
}
