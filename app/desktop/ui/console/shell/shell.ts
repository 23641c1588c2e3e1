// The console as a whole: who its reader is, the page that is shown, and the frame around it.
import { render } from 'lit-html';
import { openContentScale } from '../../../../page/display/content-scale.ts';
import { openDesignTheme } from '../../../../page/display/design-theme.ts';
import { displaySettings } from '../../../../shared/console/display-settings.ts';
import type { HealthSource } from '../../../../shared/console/navigation-health.ts';
import { type ConsolePage, isPage, PAGES, resolvePage } from '../../../../shared/console/pages.ts';
import { present } from '../../../../shared/console/present.ts';
import { ROLE_NAMES } from '../../../../shared/console/roles.ts';
import type { ConsoleDisplaySettings } from '../../../../shared/console/shell-actions.ts';
import { fieldsOf } from '../../../../shared/is-record.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { accountFilter } from '../accounts/account-filter.ts';
import type { Areas } from '../areas.ts';
import { helpSwitch } from '../explain/help.ts';
import { host } from '../host.ts';
import { publishPace } from '../publish.ts';
import { accessError } from './access-error.ts';
import { createCalls, NEEDS_SECOND_FACTOR } from './calls.ts';
import { createDoor } from './door.ts';
import { frame } from './frame.ts';
import { givenPage } from './given-page.ts';
import { createHeaderButtons } from './header-buttons.ts';
import { createPagesHealth, type PagesHealth } from './health.ts';
import { foldGroups } from './navigation.ts';
import { createNotice } from './notice.ts';
import { viewHealth } from './page-health.ts';
import { refreshAll } from './refresh-all.ts';
import { createSession, type Session } from './session.ts';
import { createStage, type Stage } from './stage.ts';
import { createStanding } from './standing.ts';
import type { WaysBack } from './way-back.ts';

const SERVER_ERROR = 500;
const FAILED = 'Eine Verwaltungsaktion in diesem Bereich wurde nicht bestätigt.';

const statusOf = (error: unknown) => (error instanceof UserError ? (error.status ?? 0) : 0);
const fragment = () => location.hash.slice(1);

export interface Shell {
  readonly session: Session;
  readonly stage: Stage;
  readonly pagesHealth: PagesHealth;
  go(page: string): void;
  draw(): void;
  keepPace(settings: ConsoleDisplaySettings): void;
}

export function openShell(areas: Areas): Shell {
  let pace = displaySettings();
  let stage: Stage | undefined;
  const scale = openContentScale('admin');
  const design = openDesignTheme('admin');
  // Programs that show the console find the button by this name.
  design.querySelector('button')?.classList.add('brand-theme-toggle');

  /**
   * Where the frame ends in the body. Dialogues and messages come after it: nobody else draws into the frame, or moves
   * it.
   */
  const frameEnd = document.body.insertBefore(document.createComment(''), document.getElementById('toast'));
  const notice = createNotice(draw);
  const standing = createStanding();
  const waysBack: WaysBack = {
    again: () => (session.isOpen ? session.lock() : session.boot()),
    openProtected: () => call('protected').catch(failAccess),
  };
  const buttons = createHeaderButtons({
    readAll: () => refreshAll({ session, stage: pageStage, pagesHealth, notice }),
    readingFailed: (error) => fail(pageStage.key, error, 'view'),
    signingOutFailed: failAccess,
    draw,
  });
  const door = createDoor({
    ...waysBack,
    ask: (...question) => session.ask(...question),
    signOut: buttons.signOut,
    identity,
  });
  const call = createCalls({ host, notice, timeout: () => pace.requestTimeoutMs });
  const session = createSession({
    call,
    door,
    has: (page) => page in areas,
    startAnew() {
      // Without its content, the page asks nobody whether to leave what another reader has written.
      document.body.replaceChildren();
      location.reload();
    },
    opened,
    changed,
    pace: keepPace,
  });
  const pagesHealth = createPagesHealth(session, draw, (reply) =>
    standing.told(reply.pages.overview, fieldsOf(reply).serverTime),
  );
  const may = (right: string) => session.isOpen && !host.offline && session.rights.effective[right] === true;

  function identity(): string {
    const { username, rights } = session;
    return rights.role === 'user' ? username : `${username} · ${ROLE_NAMES[rights.role]}`;
  }

  function draw(): void {
    const look = frame({
      pages: session.isOpen ? session.rights.pages : [],
      current: stage?.key,
      health: pagesHealth,
      identity: identity(),
      appVersion: session.appVersion,
      standing,
      notice: notice.shown,
      storage: session.isOpen ? pagesHealth.storage : undefined,
      maySearch: may('admin-users'),
      mayRefreshAll: may('admin-refresh-all'),
      ...buttons,
      scale,
      design,
      help: helpSwitch(draw),
      go,
      find,
      waysBack,
    });
    render(look, document.body, { renderBefore: frameEnd });
  }

  function failAccess(error: unknown): void {
    if (door.closed) door.close({ kind: 'failed', error });
    else notice.fail(error);
    draw();
  }

  /** Shows another page, or the same one from the start. A page that isn't allowed leads to one that is. */
  function go(wished: string, again = false): void {
    if (!session.isOpen) return;
    const { pages } = session.rights;
    const named = resolvePage(wished);
    let page: ConsolePage = isPage(named) ? named : 'overview';
    const isGuarded = pages.length > 0 || page.startsWith('security-');
    if (isGuarded && !pages.includes(page)) page = pages[0] ?? 'overview';
    if (!again && page === pageStage.key && !pageStage.failed) return;
    if (page !== pageStage.key) accountFilter.offset = 0;
    notice.hide();
    history.replaceState(null, '', `#${page}`);
    // The pressed link goes with its page: the next key belongs to the new page, not to the search in the header.
    const wasInside = content.contains(document.activeElement);
    void pageStage.show(page, again);
    draw();
    if (wasInside) document.querySelector<HTMLElement>('.heading h1')?.focus({ preventScroll: true });
    openGroup(page);
  }

  function find(text: string): void {
    if (!may('admin-users')) return;
    Object.assign(accountFilter, { search: text, filter: 'all', offset: 0 });
    go('users', true);
  }

  /** Anyone who has only shown who they are goes on where they were. */
  function opened(): void {
    // A message about something under way is out of date: that ended at the door.
    notice.hide();
    const here = pageStage.key;
    if (!here) go(isPage(resolvePage(fragment())) ? fragment() : 'overview', true);
    else changed();
    pagesHealth.allowed(session.rights.pages);
    void pagesHealth.ask(true);
  }

  function changed(): void {
    const { pages } = session.rights;
    pagesHealth.allowed(pages);
    const here = pageStage.key;
    if (here && !pages.includes(here)) {
      // Open dialogues show what isn't for this reader any more.
      for (const dialog of document.querySelectorAll('dialog')) dialog.close();
      go(pages[0] ?? 'overview', true);
      notice.say(`„${PAGES[here].label}“ ist für dich nicht mehr freigegeben.`);
    } else if (document.querySelector('dialog[open]')) pageStage.redraw();
    else void pageStage.refresh();
    draw();
  }

  function keepPace(settings: ConsoleDisplaySettings): void {
    const isOther = settings.pollMs !== pace.pollMs;
    pace = settings;
    publishPace(pace);
    if (isOther) stage?.wait();
  }

  function fail(page: ConsolePage | undefined, error: unknown, source: HealthSource, isTold = false): void {
    // The door itself asks for the second factor.
    if (statusOf(error) === NEEDS_SECOND_FACTOR) return;
    if (!isTold) notice.fail(error);
    const health = statusOf(error) >= SERVER_ERROR ? 'critical' : 'attention';
    if (page && session.isOpen) pagesHealth.record(page, { health, checkedAt: present(), message: FAILED }, source);
    draw();
  }

  draw();
  const openGroup = foldGroups();
  const content = document.querySelector('.content') as HTMLElement;
  content.textContent = 'Verbindung zur Administration wird geprüft …';
  const pageStage = createStage({
    areas,
    content,
    isOpen: () => session.isOpen,
    pace: () => pace.pollMs,
    page: (key) =>
      givenPage({
        session,
        call,
        notice,
        activation: () => pageStage.activation,
        may,
        go,
        failed: (error) => fail(key, error, 'operation'),
        worked: () => pagesHealth.record(key, { health: 'ok', checkedAt: present() }, 'operation'),
      }),
    drawn(page, reply, element, view) {
      const found = viewHealth(element, reply);
      const health = found === 'attention' && view?.isFine?.(reply) ? 'ok' : found;
      pagesHealth.record(page, { health, checkedAt: present() });
    },
    came(reply, asked, ownPace) {
      const { monitor, services, role } = fieldsOf(reply);
      if (services && role && role !== session.rights.role) void session.refreshRights();
      if (fieldsOf(monitor).pollMs !== undefined) keepPace(displaySettings(monitor));
      // An earlier failure is over. A message that a request takes long stays: it may still be under way.
      if ((standing.stale || asked) && notice.shown?.error) notice.hide();
      standing.came(reply, ownPace ? undefined : pace.pollMs);
      draw();
    },
    failed(page, error) {
      standing.failed();
      // Above the last values the failure is told already. Without any values, or signed out, a way back is missing
      // there.
      fail(page, error, 'view', !pageStage.failed && !accessError(error).login);
    },
  });
  stage = pageStage;
  return { session, stage: pageStage, pagesHealth, go, draw, keepPace };
}
