import { whenParsed } from '../../core/dom';
import { startUpdateTime } from '../../release/update-time';
import { startDatePicker } from '../../ui/date-picker';
import { startDialog } from '../../ui/dialog';
import { startExpandChevrons } from '../../ui/expand-chevrons';
import { startTextEditMenu } from '../../ui/text-edit-menu';
import { startHostPage } from './host-page';

startDialog();
startDatePicker();
startTextEditMenu();
startExpandChevrons();
startUpdateTime();
whenParsed(() => void startHostPage());
