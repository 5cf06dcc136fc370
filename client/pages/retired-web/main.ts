/*
 * Starts the shared date picker and nothing else on this page.
 */
import { startDatePicker } from '../../ui/dates/picker';

startDatePicker();
