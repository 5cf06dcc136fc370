import { $ } from '../../core/dom';
import { shopMidnight, shopToday } from '../../ui/dates/buenos-aires-time';
import { addDays } from '../../ui/dates/values';

/** As the server takes them: the end is the first moment that doesn't count. */
export function momentsOf(start: string, end: string): { start?: string; end?: string } {
  return { ...(start && { start: shopMidnight(start) }), ...(end && { end: shopMidnight(addDays(end, 1)) }) };
}

/** What speaks against the chosen days; empty texts where nothing does. */
export function dateProblems(start: string, end: string, today: string): { start: string; end: string } {
  return {
    start: start > (end || today) ? `开始日期不能晚于${end ? '结束日期' : '今天'}。` : '',
    end: end > today ? '结束日期不能晚于今天。' : '',
  };
}

const dateField = (name: string) => $<HTMLInputElement>(`#scaleFilters [name="${name}"]`);

/** Offers only days that fit together; answers what is wrong with those that stand there. */
export function syncDateLimits(): string {
  const [start, end] = [dateField('start'), dateField('end')];
  if (!start || !end) return '';
  const today = shopToday();
  const problems = dateProblems(start.value, end.value, today);
  start.setCustomValidity(problems.start);
  end.setCustomValidity(problems.end);
  start.max = end.value && end.value < today ? end.value : today;
  end.max = today;
  end.min = start.value <= today ? start.value : '';
  return problems.end || problems.start;
}
