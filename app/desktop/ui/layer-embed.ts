// The Second Layer in the main window: a frame that reaches the app only through the window it stands in.
import { measureScrollbar } from '../../shared/page/kit/scrollbar.ts';

measureScrollbar();
