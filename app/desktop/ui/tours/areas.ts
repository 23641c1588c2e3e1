// What the tour of the window shows: four areas with five features each, and where each of them is.

import type { PlainText } from '../../../shared/texts/sources.ts';
import type { AreaId } from '../../../shared/tours/first-steps.ts';
import type { Pane } from '../../../shared/workspace/frame-layout.ts';

export interface Feature {
  readonly title: PlainText;
  readonly text: PlainText;
  /** Where the feature is: the first of these that can be seen. */
  readonly targets: readonly string[];
  /** The pane in which the feature is, unless it is the area's own. */
  readonly pane?: Pane;
}

export interface Area {
  readonly id: AreaId;
  readonly title: PlainText;
  readonly tab: PlainText;
  readonly features: readonly Feature[];
}

/** The button that leads back to the conversations, as something else may stand in their place. */
const TALKS = '#personal-chats .lines > :first-child';

export const TOUR_AREAS: readonly Area[] = [
  {
    id: 'left',
    title: 'Webseiten & Browser',
    tab: 'Webseiten',
    features: [
      {
        title: 'Webseiten finden',
        text: 'Freigegebene Seiten deiner Browser stehen in der Liste. Persönliche geschützte Bereiche sind ausgeschlossen oder auf eine sicher zugeordnete öffentliche Hauptseite begrenzt.',
        targets: ['#rooms .room', '#list-caption'],
      },
      {
        title: 'Browser verbinden',
        text: 'Die Browser-Verwaltung führt zum offiziellen Store und zur Kopplung. Pro Browser kannst du die Übertragung anhalten.',
        targets: ['#pair'],
      },
      {
        title: 'Second Layer durchsuchen',
        text: 'Suche nach Seitentiteln oder Adressen. Mit Enter findest du auch öffentliche Inhalte.',
        targets: ['#layer-search'],
      },
      {
        title: 'Eine Seite selbst hinzufügen',
        text: 'Du kannst eine öffentliche Webseite manuell ausprobieren, bevor dein Browser verbunden ist.',
        targets: ['#add'],
      },
      {
        title: 'Sichtbarkeit selbst wählen',
        text: 'Auge, Ausschlüsse und gespeicherte unsichtbare Seiten bestimmen, was Tivora übernehmen darf.',
        targets: ['#workspace-visibility'],
        pane: 'top',
      },
    ],
  },
  {
    id: 'right',
    title: 'Persönlich & Gruppen',
    tab: 'Gespräche',
    features: [
      {
        title: 'Unterhaltungen öffnen',
        text: 'Wähle eine Unterhaltung oder Gruppe in der Liste. Das passende Gespräch öffnet sich im Arbeitsbereich.',
        // Without any conversations, the tour shows the place where they will be.
        targets: ['#conversation-list > li', '#conversation-list + .note', TALKS],
      },
      {
        title: 'Persönlichen Chat beginnen',
        text: 'Über „Persönlicher Chat“ wählst du eine Person aus. Verfügbare Kontakte und Schutzregeln werden berücksichtigt.',
        targets: ['#personal-chats .inbox-actions > .soft', TALKS],
      },
      {
        title: 'Eine Gruppe erstellen',
        text: '„Gruppe erstellen“ führt durch Teilnehmer und Gruppendaten. Mitglieder und Einladungen verwaltest du im Gespräch.',
        targets: ['#personal-chats .inbox-actions > .line', TALKS],
      },
      {
        title: 'Suchen und filtern',
        text: 'Suche und Filter wie Alle, Ungelesen, Privat oder Gruppen bringen dich zum richtigen Gespräch.',
        targets: ['.inbox-search', TALKS],
      },
      {
        title: 'Weitere Gesprächsräume entdecken',
        text: 'Alle Chats bietet weitere öffentliche Gesprächsräume. Für persönliche Unterhaltungen und Gruppen meldest du dich mit deinem Konto an.',
        targets: ['.inbox-footer'],
      },
    ],
  },
  {
    id: 'top',
    title: 'Tabs & Aktionen',
    tab: 'Aktionen',
    features: [
      {
        title: 'Zwischen Tabs wechseln',
        text: 'Second Layer, Webseiten-Chats und persönliche Gespräche bleiben oben getrennt erreichbar.',
        targets: ['#app-chat-nav'],
      },
      {
        title: 'Links und rechts auswählen',
        text: 'Die Auswahlfelder bestimmen, welche Arbeitsflächen nebeneinander stehen. Kombiniere sie passend zu deiner Aufgabe.',
        targets: ['.workspace-choice'],
      },
      {
        title: 'Seiten tauschen',
        text: '„Tauschen“ wechselt die Anordnung der beiden gewählten Flächen. Deine gespeicherten Gespräche bleiben erhalten.',
        targets: ['.workspace-layout-actions button'],
      },
      {
        title: 'Zur Standardansicht zurückkehren',
        text: '„Standard“ öffnet den Second Layer und den Webseiten-Chat der ausgewählten Seite links und rechts mit gleicher Breite.',
        targets: ['#workspace-reset'],
      },
      {
        title: 'Profil, Favoriten und Hilfe nutzen',
        text: 'Mein Profil, Favoriten und KI-Hilfe begleiten dich. Pausieren und Sichtbarkeit bleiben jederzeit erreichbar.',
        targets: ['#workspace-own-profile'],
      },
    ],
  },
  {
    id: 'bottom',
    title: 'Community & Statistik',
    tab: 'Community',
    features: [
      {
        title: 'Die Community erkennen',
        text: 'Konten, Mitglieder, Gäste und Anwesenheit werden mit dem gemeldeten Aktualisierungszeitpunkt angezeigt.',
        targets: ['#community-summary'],
      },
      {
        title: 'Lebendige Seiten entdecken',
        text: 'Ranglisten führen zu Orten, an denen Menschen und Inhalte zusammenkommen. Ein Klick öffnet den passenden öffentlichen Bereich.',
        targets: ['#popular-users'],
      },
      {
        title: 'Neue Inhalte öffnen',
        text: 'Gerade veröffentlicht zeigt neue öffentliche Inhalte. Der Filter grenzt die gewünschte Inhaltsart ein.',
        targets: ['#recent-activity'],
      },
      {
        title: 'Beiträge und Bewertungen verstehen',
        text: 'Im Second Layer findest du Beiträge, Themen, Kommentare, Medien und Bewertungen. Die verfügbaren Aktionen hängen von deinem Zugang ab.',
        targets: ['#embedded-layer', '#popular-posts'],
      },
      {
        title: 'Fortschritt und Privatsphäre kennen',
        text: 'Bestätigte Aktivitäten bringen XP ohne Tageslimit. Dein Profil zeigt die Stufe; freiwillige Nutzungsstatistik stellst du separat ein.',
        targets: ['#profile-name'],
        pane: 'left',
      },
    ],
  },
];

/** What somebody without an account is told. */
export const GUEST = {
  title: 'Wichtig für dein Gastkonto',
  text: 'Dein Gastzugang gehört zu diesem Browser oder zu dieser App-Installation. Nach vier Tagen ohne Aktivität wird er deaktiviert; deine geschriebenen Nachrichten bleiben erhalten. Mit derselben Browserkennung kann der Zugang bei deiner Rückkehr wieder aktiviert werden. Regelmäßige Nutzung hält ihn aktiv. Wenn du Cookies löschst oder den Browser wechselst, kann die bisherige Gastkennung verloren gehen. Ein kostenloses Konto ist die verlässlichste Möglichkeit, Anmeldung und Fortschritt auf mehreren Geräten zu sichern.',
} as const;
