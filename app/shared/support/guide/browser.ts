// What the browser has to do with Tivora, and what others see of one's tabs.
import type { GuideSection } from './section.ts';

export const BROWSER: readonly GuideSection[] = [
  {
    id: 'browser',
    de: {
      title: 'Browser verbinden',
      lead: 'Eine kleine Erweiterung sagt der App, welche öffentlichen Webseiten du offen hast. Dann erscheinen sie von selbst.',
      questions: [
        'Wie verbinde ich meinen Browser?',
        'Wo bekomme ich die Erweiterung oder das Plugin für Chrome?',
        'Wo finde ich den Kopplungscode?',
        'Wie kommen meine Tabs aus Chrome, Edge, Brave oder Firefox in die App?',
      ],
      steps: [
        'Klicke links unten auf [＋ Neuen Browser hinzufügen] und dann auf [Browser auswählen & einrichten].',
        'Kreuze deine Browser an, klicke auf [Store öffnen] und bestätige im Store die Erweiterung.',
        'Klicke im Browser auf das Puzzleteil und dann auf Tivora. Bestätige deine Auswahl mit *Ausgewählte Funktionen aktivieren*.',
        'Erscheinen keine Tabs? Kopiere in der App den Code mit [Kopplungscode kopieren]. Öffne in der Erweiterung *Mit der App verbinden*, füge ihn ein und klicke auf *Code speichern & verbinden*.',
      ],
      notes: ['Private Fenster bleiben außen vor.'],
    },
    en: {
      title: 'Connect your browser',
      lead: 'A small extension tells the app which public websites you have open. Then they appear by themselves.',
      questions: [
        'How do I connect my browser?',
        'Where do I get the extension or plug-in for Chrome?',
        'Where do I find the pairing code?',
        'How do my tabs get from Chrome, Edge, Brave or Firefox into the app?',
      ],
      steps: [
        'Click [＋ Neuen Browser hinzufügen] at the bottom left, then [Browser auswählen & einrichten].',
        'Tick your browsers, click [Store öffnen], and confirm the extension in the store.',
        'In the browser, click the puzzle piece and then Tivora. Confirm your choice with *Activate selected features*.',
        'No tabs appear? In the app, copy the code with [Kopplungscode kopieren]. Open *Connect to the app* in the extension, paste it and click *Save code & connect*.',
      ],
      notes: ['Private windows stay out of it.'],
    },
    es: {
      title: 'Conectar el navegador',
      lead: 'Una pequeña extensión le dice a la app qué sitios públicos tienes abiertos. Así aparecen solos.',
      questions: [
        '¿Cómo conecto mi navegador?',
        '¿Dónde descargo la extensión o el complemento para Chrome?',
        '¿Dónde encuentro el código de vinculación?',
        '¿Cómo llegan mis pestañas de Chrome, Edge, Brave o Firefox a la app?',
      ],
      steps: [
        'Haz clic abajo a la izquierda en [＋ Neuen Browser hinzufügen] y después en [Browser auswählen & einrichten].',
        'Marca tus navegadores, haz clic en [Store öffnen] y confirma la extensión en la tienda.',
        'En el navegador, haz clic en la pieza de puzle y luego en Tivora. Confirma tu elección con *Activar las funciones elegidas*.',
        '¿No aparece ninguna pestaña? Copia el código en la app con [Kopplungscode kopieren]. Abre *Conectar con la app* en la extensión, pégalo y haz clic en *Guardar código y conectar*.',
      ],
      notes: ['Las ventanas privadas quedan fuera.'],
    },
    fr: {
      title: 'Connecter ton navigateur',
      lead: 'Une petite extension dit à l’app quels sites publics tu as ouverts. Ils apparaissent alors d’eux-mêmes.',
      questions: [
        'Comment connecter mon navigateur ?',
        'Où télécharger l’extension ou le module pour Chrome ?',
        'Où trouver le code d’association ?',
        'Comment mes onglets de Chrome, Edge, Brave ou Firefox arrivent-ils dans l’app ?',
      ],
      steps: [
        'Clique en bas à gauche sur [＋ Neuen Browser hinzufügen], puis sur [Browser auswählen & einrichten].',
        'Coche tes navigateurs, clique sur [Store öffnen] et confirme l’extension dans la boutique.',
        'Dans le navigateur, clique sur la pièce de puzzle, puis sur Tivora. Confirme ton choix avec *Activer les fonctions choisies*.',
        'Aucun onglet n’apparaît ? Copie le code dans l’app avec [Kopplungscode kopieren]. Ouvre *Connecter à l’app* dans l’extension, colle-le et clique sur *Enregistrer le code et connecter*.',
      ],
      notes: ['Les fenêtres privées restent en dehors.'],
    },
  },
  {
    id: 'browser-folgen',
    under: 'browser',
    de: {
      title: 'Dem Browser folgen',
      lead: 'Wechselst du im Browser den Tab, zeigt die App gleich das Gespräch zu dieser Seite.',
      questions: [
        'Kann die App automatisch zum Tab wechseln, den ich gerade ansehe?',
        'Warum springt die App von selbst zu einer anderen Seite?',
        'Wie schalte ich das Folgen ein oder aus?',
      ],
      steps: [
        'Klicke im Browser auf das Puzzleteil und dann auf Tivora.',
        'Schalte *Aktiven Browser-Tabs folgen* ein. Mit demselben Schalter hörst du damit wieder auf.',
        'Solange du in der App etwas schreibst, bleibt sie, wo sie ist.',
      ],
    },
    en: {
      title: 'Follow your browser',
      lead: 'When you switch tabs in the browser, the app shows the conversation about that page right away.',
      questions: [
        'Can the app switch to the tab I am looking at?',
        'Why does the app jump to another page by itself?',
        'How do I turn following on or off?',
      ],
      steps: [
        'In the browser, click the puzzle piece and then Tivora.',
        'Turn on *Follow the active browser tab*. The same switch ends it.',
        'While you are writing something in the app, it stays where it is.',
      ],
    },
    es: {
      title: 'Seguir al navegador',
      lead: 'Cuando cambias de pestaña en el navegador, la app muestra enseguida la conversación de esa página.',
      questions: [
        '¿Puede la app cambiar sola a la pestaña que estoy viendo?',
        '¿Por qué la app salta sola a otra página?',
        '¿Cómo activo o desactivo el seguimiento?',
      ],
      steps: [
        'En el navegador, haz clic en la pieza de puzle y luego en Tivora.',
        'Activa *Seguir la pestaña activa*. Con el mismo interruptor lo terminas.',
        'Mientras escribes algo en la app, se queda donde está.',
      ],
    },
    fr: {
      title: 'Suivre le navigateur',
      lead: 'Quand tu changes d’onglet dans le navigateur, l’app montre aussitôt la conversation sur cette page.',
      questions: [
        'L’app peut-elle passer seule à l’onglet que je regarde ?',
        'Pourquoi l’app saute-t-elle seule à une autre page ?',
        'Comment activer ou arrêter le suivi ?',
      ],
      steps: [
        'Dans le navigateur, clique sur la pièce de puzzle, puis sur Tivora.',
        'Active *Suivre l’onglet actif*. Le même bouton y met fin.',
        'Tant que tu écris dans l’app, elle reste où elle est.',
      ],
    },
  },
  {
    id: 'testinstallation',
    under: 'browser',
    de: {
      title: 'Die Erweiterung ohne Store ausprobieren',
      lead: 'Gibt es für deinen Browser noch keinen Store-Eintrag, lädst du die Testkopie, die der App beiliegt.',
      questions: [
        'Wie lade ich ein Testpaket der Erweiterung?',
        'Mein Browser hat noch keinen Store-Eintrag',
        'Wie verwende ich die Web-App mit dem Testweg?',
      ],
      steps: [
        'Klicke links unten auf [＋ Neuen Browser hinzufügen], klappe [Testinstallation / Firefox] auf und klicke auf [Testordner öffnen ↗].',
        'Chrome, Brave und Edge: Öffne die Seite der Erweiterungen, schalte den Entwicklermodus ein und lade den Ordner „chromium“ entpackt.',
        'Firefox: Öffne about:debugging, lade ein temporäres Add-on und wähle die Datei manifest.json im Ordner „firefox“. Es bleibt, bis Firefox neu startet.',
        'Für die Web-App: Schalte in der Erweiterung *Web-App-Verbindung erlauben* ein, und öffne sie dort mit *Web-App kostenlos öffnen ↗*.',
      ],
    },
    en: {
      title: 'Try the extension without a store',
      lead: 'If no store has the extension for your browser yet, load the test copy that comes with the app.',
      questions: [
        'How do I load a test package of the extension?',
        'My browser has no store entry yet',
        'How do I use the web app with the test copy?',
      ],
      steps: [
        'Click [＋ Neuen Browser hinzufügen] at the bottom left, unfold [Testinstallation / Firefox] and click [Testordner öffnen ↗].',
        'Chrome, Brave and Edge: open the extensions page, turn on developer mode and load the folder “chromium” unpacked.',
        'Firefox: open about:debugging, load a temporary add-on and choose the file manifest.json in the folder “firefox”. It stays until Firefox restarts.',
        'For the web app: turn on *Allow the web app connection* in the extension, and open it there with *Open the web app for free ↗*.',
      ],
    },
    es: {
      title: 'Probar la extensión sin tienda',
      lead: 'Si ninguna tienda tiene aún la extensión para tu navegador, carga la copia de prueba que trae la app.',
      questions: [
        '¿Cómo cargo un paquete de prueba de la extensión?',
        'Mi navegador aún no tiene entrada en la tienda',
        '¿Cómo uso la app web con la copia de prueba?',
      ],
      steps: [
        'Haz clic abajo a la izquierda en [＋ Neuen Browser hinzufügen], despliega [Testinstallation / Firefox] y haz clic en [Testordner öffnen ↗].',
        'Chrome, Brave y Edge: abre la página de extensiones, activa el modo de desarrollador y carga la carpeta «chromium» descomprimida.',
        'Firefox: abre about:debugging, carga un complemento temporal y elige el archivo manifest.json de la carpeta «firefox». Se queda hasta que Firefox se reinicie.',
        'Para la app web: activa *Permitir la conexión con la app web* en la extensión y ábrela allí con *Abrir gratis la app web ↗*.',
      ],
    },
    fr: {
      title: 'Essayer l’extension sans boutique',
      lead: 'Si aucune boutique ne propose encore l’extension pour ton navigateur, charge la copie de test fournie avec l’app.',
      questions: [
        'Comment charger un paquet de test de l’extension ?',
        'Mon navigateur n’a pas encore de fiche dans la boutique',
        'Comment utiliser l’app web avec la copie de test ?',
      ],
      steps: [
        'Clique en bas à gauche sur [＋ Neuen Browser hinzufügen], déplie [Testinstallation / Firefox] et clique sur [Testordner öffnen ↗].',
        'Chrome, Brave et Edge : ouvre la page des extensions, active le mode développeur et charge le dossier « chromium » non empaqueté.',
        'Firefox : ouvre about:debugging, charge un module temporaire et choisis le fichier manifest.json du dossier « firefox ». Il reste jusqu’au redémarrage de Firefox.',
        'Pour l’app web : active *Autoriser la connexion à l’app web* dans l’extension, puis ouvre-la avec *Ouvrir gratuitement l’app web ↗*.',
      ],
    },
  },
  {
    id: 'daten',
    under: 'browser-schalter',
    de: {
      title: 'Was Tivora von dir erfährt',
      lead: 'So wenig wie möglich: die Adressen und Titel der öffentlichen Seiten, die du freigibst. Deinen Verlauf liest niemand.',
      questions: [
        'Welche Daten überträgt oder sammelt Tivora?',
        'Liest Tivora meinen Browserverlauf oder meine Passwörter?',
        'Wie steht es um meine Privatsphäre und den Datenschutz?',
        'Sehen andere, wenn ich meine Bank oder mein Postfach offen habe?',
      ],
      steps: [
        'Die Erweiterung überträgt nur, was *Tabs übertragen* freigibt. Suchbegriffe und andere private Teile der Adresse schneidet sie vorher ab.',
        'Private Fenster bleiben außen vor. Ist eine Bank, ein Postfach oder eine Anmeldeseite offen, sehen andere dich höchstens auf der Startseite dieser Website. Erkennt die Erweiterung eine vertrauliche Seite nicht, verstecke sie mit dem Auge.',
        'Die [Freiwillige Nutzungsstatistik] in den [Einstellungen] ist an, bis du sie ausschaltest.',
      ],
    },
    en: {
      title: 'What Tivora learns about you',
      lead: 'As little as possible: addresses and titles of the public pages that you share. Nobody reads your history.',
      questions: [
        'Which data does Tivora send or collect?',
        'Does Tivora read my browsing history or my passwords?',
        'What about my privacy and data protection?',
        'Can others see that my bank or my mailbox is open?',
      ],
      steps: [
        'The extension sends only what *Share tabs* allows. Before that, it cuts off search terms and other private parts of the address.',
        'Private windows stay out of it. While a bank, a mailbox or a sign-in page is open, others see you at most on that website’s home page. If the extension doesn’t recognise a confidential page, hide that with the eye.',
        'The [Freiwillige Nutzungsstatistik] in the [Einstellungen] is on until you turn it off.',
      ],
    },
    es: {
      title: 'Qué sabe Tivora de ti',
      lead: 'Lo menos posible: las direcciones y los títulos de las páginas públicas que compartes. Nadie lee tu historial.',
      questions: [
        '¿Qué datos envía o recopila Tivora?',
        '¿Lee Tivora mi historial de navegación o mis contraseñas?',
        '¿Qué pasa con mi privacidad y la protección de datos?',
        '¿Ven los demás si tengo abierto mi banco o mi correo?',
      ],
      steps: [
        'La extensión envía solo lo que permite *Compartir pestañas*. Antes recorta las búsquedas y otras partes privadas de la dirección.',
        'Las ventanas privadas quedan fuera. Si tienes abierto un banco, el correo o una página de inicio de sesión, los demás te ven como mucho en la página principal de ese sitio. Si la extensión no reconoce una página confidencial, ocúltala con el ojo.',
        'Las [Freiwillige Nutzungsstatistik] de los [Einstellungen] están activadas hasta que las desactives.',
      ],
    },
    fr: {
      title: 'Ce que Tivora sait de toi',
      lead: 'Le moins possible : les adresses et les titres des pages publiques que tu partages. Personne ne lit ton historique.',
      questions: [
        'Quelles données Tivora envoie-t-il ou collecte-t-il ?',
        'Tivora lit-il mon historique ou mes mots de passe ?',
        'Qu’en est-il de ma vie privée et de la protection des données ?',
        'Les autres voient-ils que ma banque ou ma messagerie est ouverte ?',
      ],
      steps: [
        'L’extension n’envoie que ce que permet *Partager les onglets*. Avant cela, elle retire les recherches et les autres parties privées de l’adresse.',
        'Les fenêtres privées restent en dehors. Si une banque, une messagerie ou une page de connexion est ouverte, les autres te voient tout au plus sur la page d’accueil de ce site. Si l’extension ne reconnaît pas une page confidentielle, masque-la avec l’œil.',
        'Les [Freiwillige Nutzungsstatistik] des [Einstellungen] sont actives tant que tu ne les désactives pas.',
      ],
    },
  },
  {
    id: 'browser-schalter',
    de: {
      title: 'Die Erweiterung einschalten',
      lead: 'Nach der Installation fehlt nur noch deine Auswahl. Danach erscheinen deine Tabs in der App.',
      questions: [
        'Die Erweiterung ist installiert. Was jetzt?',
        'Wie schalte ich die Erweiterung ein oder aus?',
        'Warum fehlen meine Tabs in der App?',
      ],
      steps: [
        'Klicke im Browser auf das Puzzleteil und dann auf Tivora. Fragt die Erweiterung nach deiner Auswahl, bestätige sie mit *Ausgewählte Funktionen aktivieren*.',
        'Öffne die App auf diesem Computer. Sobald in der Erweiterung „Verbunden“ steht, ist alles bereit.',
        'Möchte sie einen Code? Klicke links unten in der App auf [＋ Neuen Browser hinzufügen] und auf [Kopplungscode kopieren]. Füge ihn in der Erweiterung unter *Mit der App verbinden* ein.',
        'Jeder Schalter gilt sofort, und nur für diesen Browser. Ohne *Tabs übertragen* erfährt die App von keinem Tab.',
      ],
      notes: ['Hast du die App noch nicht? Sie steht auf der Tivora-Webseite unter „Downloads“.'],
    },
    en: {
      title: 'Turn on the extension',
      lead: 'After installing it, only your choice is missing. Then your tabs appear in the app.',
      questions: [
        'The extension is installed. What now?',
        'How do I turn the extension on or off?',
        'Why are my tabs missing in the app?',
      ],
      steps: [
        'In the browser, click the puzzle piece and then Tivora. If the extension asks for your choice, confirm it with *Activate selected features*.',
        'Open the app on this computer. As soon as the extension says “Connected”, all is ready.',
        'Does it want a code? Click [＋ Neuen Browser hinzufügen] at the bottom left of the app, then [Kopplungscode kopieren]. Paste it into the extension under *Connect to the app*.',
        'Each switch applies at once, and to this browser alone. Without *Share tabs*, the app learns of no tab.',
      ],
      notes: ['Don’t have the app yet? It is on the Tivora website under “Downloads”.'],
    },
    es: {
      title: 'Activar la extensión',
      lead: 'Tras instalarla, solo falta tu elección. Después, tus pestañas aparecen en la app.',
      questions: [
        'La extensión está instalada. ¿Y ahora qué?',
        '¿Cómo activo o desactivo la extensión?',
        '¿Por qué faltan mis pestañas en la app?',
      ],
      steps: [
        'En el navegador, haz clic en la pieza de puzle y luego en Tivora. Si la extensión te pide que elijas, confírmalo con *Activar las funciones elegidas*.',
        'Abre la app en este equipo. En cuanto la extensión diga «Conectado», todo está listo.',
        '¿Te pide un código? Haz clic abajo a la izquierda de la app en [＋ Neuen Browser hinzufügen] y en [Kopplungscode kopieren]. Pégalo en la extensión, en *Conectar con la app*.',
        'Cada interruptor vale al momento y solo para este navegador. Sin *Compartir pestañas*, la app no sabe de ninguna pestaña.',
      ],
      notes: ['¿Aún no tienes la app? Está en la web de Tivora, en «Descargas».'],
    },
    fr: {
      title: 'Activer l’extension',
      lead: 'Une fois installée, il ne manque que ton choix. Tes onglets apparaissent ensuite dans l’app.',
      questions: [
        'L’extension est installée. Et maintenant ?',
        'Comment activer ou désactiver l’extension ?',
        'Pourquoi mes onglets manquent-ils dans l’app ?',
      ],
      steps: [
        'Dans le navigateur, clique sur la pièce de puzzle, puis sur Tivora. Si l’extension te demande de choisir, confirme avec *Activer les fonctions choisies*.',
        'Ouvre l’app sur cet ordinateur. Dès que l’extension affiche « Connecté », tout est prêt.',
        'Elle veut un code ? Clique en bas à gauche de l’app sur [＋ Neuen Browser hinzufügen], puis sur [Kopplungscode kopieren]. Colle-le dans l’extension, sous *Connecter à l’app*.',
        'Chaque bouton agit aussitôt, et pour ce navigateur seulement. Sans *Partager les onglets*, l’app n’apprend rien d’aucun onglet.',
      ],
      notes: ['Tu n’as pas encore l’app ? Elle se trouve sur le site de Tivora, sous « Téléchargements ».'],
    },
  },
  {
    id: 'seiten-verstecken',
    under: 'browser-schalter',
    de: {
      title: 'Einzelne Seiten verstecken',
      lead: 'Du bestimmst für jede Seite, ob dich dort jemand sieht. Alle anderen Tabs bleiben verbunden.',
      questions: [
        'Wie verstecke ich einen Tab?',
        'Wie blende ich eine Seite aus, ohne den ganzen Browser zu trennen?',
        'Wie mache ich mich auf einer Webseite unsichtbar?',
        'Wie hole ich eine ausgeblendete Seite zurück?',
      ],
      steps: [
        'Zeige links in der Liste auf die Seite. In der Zeile erscheinen vier Zeichen.',
        'Klicke auf das Auge: [Unsichtbar machen]. Die Seite bleibt in deiner Liste, aber du bist dort nicht mehr anwesend. Ein zweiter Klick zeigt dich wieder.',
        'Soll es so bleiben? Klicke auf ⋯ und wähle [Seite dauerhaft ausblenden].',
        'Zurück holst du sie in den [Einstellungen] unter [Dauerhaft unsichtbare Seiten] mit [Freigeben].',
      ],
      notes: [
        'Ganze Websites lässt du weg, indem du sie in den [Einstellungen] unter [Diese Domains ausschließen] einträgst.',
        'Willst du kurz überall weg sein? [Ⅱ Pausieren] oben rechts macht dich auf diesem Gerät auf allen Seiten unsichtbar.',
      ],
    },
    en: {
      title: 'Hide single pages',
      lead: 'You decide for each page whether anybody sees you there. All other tabs stay connected.',
      questions: [
        'How do I hide a tab?',
        'How do I hide a page without disconnecting the whole browser?',
        'How do I become invisible on a website?',
        'How do I get a hidden page back?',
      ],
      steps: [
        'Point at the page in the list at the left. Four signs appear in its row.',
        'Click the eye: [Unsichtbar machen]. The page stays in your list, but you are no longer present there. A second click shows you again.',
        'Should it stay that way? Click ⋯ and choose [Seite dauerhaft ausblenden].',
        'To get it back, open the [Einstellungen], unfold [Dauerhaft unsichtbare Seiten] and click [Freigeben].',
      ],
      notes: [
        'To leave out whole websites, list them in the [Einstellungen] under [Diese Domains ausschließen].',
        'Want to be away everywhere for a moment? [Ⅱ Pausieren] at the top right makes you invisible on all pages on this device.',
      ],
    },
    es: {
      title: 'Ocultar páginas sueltas',
      lead: 'Tú decides en cada página si alguien te ve allí. Las demás pestañas siguen conectadas.',
      questions: [
        '¿Cómo oculto una pestaña?',
        '¿Cómo escondo una página sin desconectar todo el navegador?',
        '¿Cómo me hago invisible en un sitio web?',
        '¿Cómo recupero una página oculta?',
      ],
      steps: [
        'Señala la página en la lista de la izquierda. En su fila aparecen cuatro símbolos.',
        'Haz clic en el ojo: [Unsichtbar machen]. La página sigue en tu lista, pero ya no estás presente allí. Otro clic te muestra de nuevo.',
        '¿Quieres que siga así? Haz clic en ⋯ y elige [Seite dauerhaft ausblenden].',
        'Para recuperarla, abre los [Einstellungen], despliega [Dauerhaft unsichtbare Seiten] y haz clic en [Freigeben].',
      ],
      notes: [
        'Para dejar fuera sitios enteros, anótalos en los [Einstellungen], en [Diese Domains ausschließen].',
        '¿Quieres desaparecer un momento de todas partes? [Ⅱ Pausieren], arriba a la derecha, te hace invisible en todas las páginas de este dispositivo.',
      ],
    },
    fr: {
      title: 'Masquer certaines pages',
      lead: 'Tu décides pour chaque page si quelqu’un t’y voit. Les autres onglets restent connectés.',
      questions: [
        'Comment masquer un onglet ?',
        'Comment cacher une page sans déconnecter tout le navigateur ?',
        'Comment devenir invisible sur un site ?',
        'Comment retrouver une page masquée ?',
      ],
      steps: [
        'Pointe sur la page dans la liste à gauche. Quatre signes apparaissent sur sa ligne.',
        'Clique sur l’œil : [Unsichtbar machen]. La page reste dans ta liste, mais on ne t’y voit plus. Un second clic te montre à nouveau.',
        'Tu veux que cela dure ? Clique sur ⋯ et choisis [Seite dauerhaft ausblenden].',
        'Pour la retrouver, ouvre les [Einstellungen], déplie [Dauerhaft unsichtbare Seiten] et clique sur [Freigeben].',
      ],
      notes: [
        'Pour exclure des sites entiers, inscris-les dans les [Einstellungen], sous [Diese Domains ausschließen].',
        'Tu veux disparaître partout un instant ? [Ⅱ Pausieren], en haut à droite, te rend invisible sur toutes les pages de cet appareil.',
      ],
    },
  },
  {
    id: 'menschen-und-einstellungen',
    under: 'browser-schalter',
    de: {
      title: 'Wer sieht, wo ich bin?',
      lead: 'Andere sehen dich nur dort, wo du dabei sein willst, und nur so, wie du es möchtest.',
      questions: [
        'Wer kann sehen, wo ich surfe und auf welchen Seiten ich bin?',
        'Wie lese ich anonym mit?',
        'Wie ändere ich meine Sichtbarkeit oder meinen Online-Status?',
        'Wie schalte ich die Chats ganz aus?',
      ],
      steps: [
        'Klicke oben auf [◉ Sichtbarkeit]. Jede Wahl gilt sofort.',
        'Unter „Chats“ bist du mit deinem Konto dabei, mit einem Gastnamen oder gar nicht: [Chat-Funktionen ausschalten].',
        'Unter „Second Layer“ wählst du [Anonym lesen]. Dann liest du mit, ohne dass dich jemand sieht, kannst aber nichts veröffentlichen. In Chats schreibst du weiter mit deinem Namen.',
        'Mit einem Konto bestimmst du dort auch, ob Freunde sehen, welche Webseite du gerade ansiehst.',
      ],
    },
    en: {
      title: 'Who sees where I am?',
      lead: 'Others see you only where you want to take part, and only in the way that you like.',
      questions: [
        'Who can see which pages I am on?',
        'How do I read anonymously?',
        'How do I change my visibility or online status?',
        'How do I switch off the chats completely?',
      ],
      steps: [
        'Click [◉ Sichtbarkeit] at the top. Each choice applies at once.',
        'Under “Chats” you take part with your account, with a guest name, or not at all: [Chat-Funktionen ausschalten].',
        'Under “Second Layer” you can choose [Anonym lesen]. Then nobody sees you reading, but you can’t publish anything. In chats you still write under your name.',
        'With an account you also decide there whether friends see which website you are looking at.',
      ],
    },
    es: {
      title: '¿Quién ve dónde estoy?',
      lead: 'Los demás te ven solo donde quieres participar, y solo como tú quieras.',
      questions: [
        '¿Quién puede ver en qué páginas estoy?',
        '¿Cómo leo de forma anónima?',
        '¿Cómo cambio mi visibilidad o mi estado en línea?',
        '¿Cómo desactivo los chats por completo?',
      ],
      steps: [
        'Haz clic arriba en [◉ Sichtbarkeit]. Cada elección vale al momento.',
        'En «Chats» participas con tu cuenta, con un nombre de invitado o de ninguna forma: [Chat-Funktionen ausschalten].',
        'En «Second Layer» puedes elegir [Anonym lesen]. Así nadie te ve leer, pero no puedes publicar. En los chats sigues escribiendo con tu nombre.',
        'Con una cuenta también decides allí si tus amigos ven qué sitio estás mirando.',
      ],
    },
    fr: {
      title: 'Qui voit où je suis ?',
      lead: 'Les autres ne te voient que là où tu veux participer, et seulement comme tu le souhaites.',
      questions: [
        'Qui peut voir sur quelles pages je suis ?',
        'Comment lire anonymement ?',
        'Comment changer ma visibilité ou mon statut en ligne ?',
        'Comment désactiver complètement les chats ?',
      ],
      steps: [
        'Clique en haut sur [◉ Sichtbarkeit]. Chaque choix s’applique aussitôt.',
        'Sous « Chats », tu participes avec ton compte, avec un nom d’invité, ou pas du tout : [Chat-Funktionen ausschalten].',
        'Sous « Second Layer », tu peux choisir [Anonym lesen]. Personne ne te voit alors lire, mais tu ne peux rien publier. Dans les chats, tu écris toujours sous ton nom.',
        'Avec un compte, tu y décides aussi si tes amis voient quel site tu regardes.',
      ],
    },
  },
];
