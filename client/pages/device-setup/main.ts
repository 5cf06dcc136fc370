import { whenParsed } from '../../core/dom';
import { startUpdateTime } from '../../release/update-time';
import { startDialog } from '../../ui/dialog';
import { startHostPage } from './host-page';

startDialog();
startUpdateTime();
whenParsed(() => void startHostPage());
