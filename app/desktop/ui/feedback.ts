// Feedback in the app's windows: it loads when somebody first wants to give some.
import { publish } from './publish.ts';
import { openFeedback } from './support/feedback-dialog.ts';

publish({ TivoraFeedback: { open: openFeedback } });
