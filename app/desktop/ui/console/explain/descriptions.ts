// What each panel and figure shows, where that comes from, and how to read it. The first key with which a title begins
// counts, so their order matters.
const DESCRIPTIONS: Readonly<Record<string, string>> = {
  'Codex · Projektstatus':
    'Der letzte Projektstand, den der Programmieragent ausdrücklich gesendet hat. Eine SSH-Übertragung bestätigt die Verbindung nur für diesen Augenblick; nach drei Minuten ohne Meldung gilt der Stand als unbestätigt. Ein ausgeschalteter PC sendet nichts, der Feedback-Arbeiter auf dem Server läuft trotzdem weiter.',
  'Nutzung & Credits':
    'Die Nutzung des ganzen Kontos beim Programmieragenten, aus dessen offizieller Abfrage. Der Balken zeigt, was übrig ist: 100 abzüglich des verbrauchten Anteils, nie unter 0 und nie über 100. Fehlen Daten, steht hier kein Wert, auch keine Null. Gekauft oder zurückgesetzt wird nichts.',
  'Rückfragen & deine Antworten':
    'Fragen aus der Arbeit am Projekt. Deine Antwort wird nach deiner Bestätigung als Inhaber nicht öffentlich gespeichert und gilt erst als abgeholt, wenn der Agent sie wirklich geholt hat. Offene Fragen verfallen nach sieben Tagen.',
  'Bestehenden Projektchat öffnen':
    'Öffnet den unveränderten Projektverlauf in der App des Programmieragenten auf diesem Gerät. Text kommt nur in die Zwischenablage, wenn du auf Kopieren klickst.',
  'Feedback aus der App':
    'Nicht öffentlich gespeichertes Feedback mit Text, freiwilligem Kontakt, App-Version, Bildschirmfoto und Verlauf. Feste Regeln prüfen es vor. Der Arbeiter schafft je Lauf bis zu 20 Texte und fünf Bestätigungen. Dass eine E-Mail angenommen wurde, beweist noch keine Zustellung.',
  'Clients online':
    'Verbindungen von PC-App und Web-App, die sich in den letzten 60 Sekunden gemeldet haben. Eine Person kann mehrere haben. Installationen, die offline sind, kann niemand messen. Ist gerade niemand da, ist 0 normal.',
  'Registrierte Konten':
    'So viele Konten gibt es, ohne Gäste. Wie viele davon gleichzeitig da sind oder wie viele verschiedene Menschen dahinterstehen, sagt die Zahl nicht.',
  Datenbank:
    'So lange haben die Datenbankabfragen für diese Ansicht gedauert. Gut sind weniger als 50 ms. Über 200 ms lohnt sich ein zweiter Blick, über 1.000 ms sollte jemand sofort nachsehen.',
  'Second Layer':
    'Wie viele Seiten einen Second Layer haben und was dort veröffentlicht ist. Ein Second Layer kann auch ohne Beiträge bestehen.',
  Auffälligkeiten:
    'Was der letzte Durchgang des Servermonitors gefunden hat. Am besten 0. Einzelheiten stehen unter „System & Dienste“.',
  Antwortzeiten:
    'Wie lange der Second-Layer-Endpunkt auf Proben brauchte: der höchste Wert aus je fünf Minuten. Gut sind weniger als 300 ms. Ab 1.000 ms sollte man nachsehen, wenn es wiederholt vorkommt; ab 3.000 ms ist es deutlich langsam. Lücken sind fehlende Messungen, nicht 0 ms.',
  'Fehlgeschlagene Proben':
    'Wie viele Dienste je Messpunkt ihre Prüfung nicht bestanden haben. Am besten 0. Wie oft Anfragen von Nutzern scheitern, zeigt das nicht.',
  'Systemübersicht · Live':
    'Wie die Teile des Dienstes zusammenhängen. Die Linien zeigen, wer wen braucht, keinen gemessenen Datenverkehr. Bewegung heißt nicht, dass gerade Daten fließen.',
  'Medien-Speicher':
    'Wie viel Platz gespeicherte Medien brauchen, nach Art der Datei. Jeder Abschnitt des Rings ist ein Anteil daran. Gut sind weniger als 80 % des Medienlimits; ab 90 % sollte man Speicher und Aufbewahrung prüfen.',
  Systemstatus:
    'Das Ergebnis der letzten Serverproben. Grün: Die letzte Probe war erfolgreich. Rot: Sie ist fehlgeschlagen. Gelb oder grau: Sie fehlt, ist veraltet oder verdient einen zweiten Blick.',
  'Erreichbarkeit & Serverzeit':
    'Proben, die der Server selbst macht, und die Zeit dieses Verwaltungsabrufs. Im eigenen Abruf steckt auch der Weg durchs Netz.',
  'Verbundene Versionen':
    'Die Versionen aller Clients, die sich gerade melden. PC und Web zählen getrennt; derselbe Browser zählt einmal, auch wenn mehrere Apps ihn kennen.',
  'Größen & Speicher':
    'Paketgrößen stammen aus dem geprüften Verzeichnis der Veröffentlichung, Datenbankgrößen sind die der Dateien in diesem Moment. Der Speicher des Serverprogramms gilt nur für diesen Abruf. Freier Platz auf dem Host ist kein zugesichertes Kontingent.',
  'Aktuelle Betriebsinformationen':
    'Was zuletzt wirklich gefunden und an Maßnahmen aufgezeichnet wurde. Was nur empfohlen ist, steht hier nicht als erledigt.',
  'Community · Inhalte':
    'Gespeicherte Beiträge, Rezensionen, Fotos, Videos und Kommentare. Der längste Balken gehört der größten Gruppe, die anderen stehen im Verhältnis dazu.',
  Nutzerverwaltung:
    'Konten, ihre Rollen und ob sie da sind, soweit das bekannt ist. Private Gespräche sind hier nicht zu sehen. Das Konto des Inhabers ist geschützt.',
  'Dokumente & Sicherungen':
    'Interne Berichte und Nachweise über Sicherungen. Eine Sicherung ersetzt nicht den Versuch, sie auch wiederherzustellen.',
  'Freiwillige Nutzungsstatistik':
    'Nur freiwillig gesendete und zusammengezählte Nutzungszeiten. Kleine Gruppen nach Alter, Geschlecht oder Mitgliedsdauer bleiben ausgeblendet.',
  Nutzerprofil:
    'Aktivität, gezählt allein aus öffentlichen Inhalten. Private Gespräche und private Chronikbeiträge werden nicht ausgewertet.',
  Serverkonsole:
    'Befehle direkt an den Server, mit den Rechten des Hosting-Kontos. Nur für den Inhaber, und jeder Befehl wird vorher bestätigt. Dass die Ausgabe begrenzt ist, macht einen Befehl nicht harmlos.',
  Projektchat:
    'Öffnet den vorhandenen Projektchat des Programmieragenten auf diesem Gerät. Text wird nur kopiert, wenn du darauf klickst, und nichts wird von selbst gesendet.',
};

const ANY_OTHER =
  'Dieser Bereich zeigt die gespeicherten Daten seiner Überschrift. Die Werte stammen aus dem letzten erfolgreichen Abruf. Ein Strich bedeutet, dass kein Messwert vorliegt. Änderungen und Aktionen stehen bei den jeweiligen Einträgen.';

export const COLUMNS: Readonly<Record<string, string>> = {
  Zeit: 'Zeitpunkt der gespeicherten Messung oder Aktion.',
  Version: 'Gemeldete oder veröffentlichte Komponenten-Version; der Kontext der Tabelle entscheidet.',
  Status: 'Letzter bekannter Zustand; keine lückenlose Beobachtung.',
  Antwortzeit: 'Millisekunden der angegebenen Probe. 1.000 ms entsprechen einer Sekunde.',
  Online: 'Aktive Verbindungen im angegebenen Zeitfenster, keine Zahl aller installierten Apps.',
  Rolle: 'Serverseitige Berechtigungsstufe: Inhaber, Administrator, Moderator oder Nutzer.',
  Größe: 'Tatsächlich ermittelte Dateigröße; KiB/MiB/GiB verwenden 1.024er-Schritte.',
  Aktion: 'Aktion für diesen Datensatz. Änderungen werden serverseitig auf Berechtigung geprüft.',
};

export const CONTROL =
  'Steuert diese Verwaltungsansicht. Die Berechtigung wird bei einer Datenänderung auf dem Server geprüft.';

export function describe(title: string): string {
  if (Object.hasOwn(DESCRIPTIONS, title)) return DESCRIPTIONS[title] as string;
  // "Datenbanken" is another word than "Datenbank".
  const begins = (key: string) => title.startsWith(key) && !/^\p{L}/u.test(title.slice(key.length));
  return Object.entries(DESCRIPTIONS).find(([key]) => begins(key))?.[1] ?? ANY_OTHER;
}
