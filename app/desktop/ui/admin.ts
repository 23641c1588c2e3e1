import './console/publish.ts';
import { startConsole } from './console/shell/start.ts';

startConsole();
