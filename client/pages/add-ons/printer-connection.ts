/*
 * Hands the connection panel's start to whenParsed instead of calling it directly.
 */
import { whenParsed } from '../../core/dom';
import { startConnectionPanel } from '../../label-print/connection-panel/panel';

whenParsed(startConnectionPanel);
