// What the guide's pages have beyond their text, where scripts run.
import { startDocument } from '../start-document.ts';

startDocument();

/**
 * Scrolls to the topic of the shown section. On a narrow screen all topics stand in one row, longer than the screen.
 */
function showTopic(): void {
  const row = document.querySelector('.topics');
  const topic = document.getElementById(location.hash.slice(1))?.dataset.topic;
  const link = row?.querySelector<HTMLElement>(`[href="#${topic}"]`);
  if (row && link) row.scrollLeft = link.offsetLeft - (row.clientWidth - link.offsetWidth) / 2;
}
addEventListener('hashchange', showTopic);
showTopic();
