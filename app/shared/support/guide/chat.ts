// Talking: on pages, in private, and with whom one would rather not.
import type { GuideSection } from './section.ts';

export const CHAT: readonly GuideSection[] = [
  {
    id: 'chat',
    de: {
      title: 'Im Chat schreiben',
      lead: 'Jede öffentliche Webseite hat ihren Chat. Du triffst dort, wer sie gerade auch offen hat.',
      questions: [
        'Wie schreibe ich im Chat?',
        'Was ist der Unterschied zwischen Unterseite und Gesamtchat?',
        'Wie sehe ich, wer gerade im Chat ist?',
        'Wie lösche ich eine Nachricht, die ich geschrieben habe?',
        'Wie mache ich einen Zeilenumbruch?',
      ],
      steps: [
        'Klicke links auf eine Seite. Ihr Chat öffnet sich in der Mitte.',
        'Wähle, wen du erreichst: [Unterseite] nur die Leute auf genau dieser Seite, [Gesamtchat] alle auf der ganzen Website.',
        'Schreib unten und drücke Enter. Shift + Enter beginnt eine neue Zeile.',
        'Wer ist da? Ein Klick auf die Zahl über dem Chat zeigt es dir.',
        'Vertippt? Klicke auf ⋯ an deiner Nachricht und wähle [Eigene Nachricht löschen].',
      ],
      notes: ['Webseiten-Chats sind öffentlich. Sie behalten die letzten 300 Nachrichten.'],
    },
    en: {
      title: 'Write in a chat',
      lead: 'Every public website has its chat. There you meet whoever has it open, too.',
      questions: [
        'How do I write in the chat?',
        'What is the difference between this page and the whole site?',
        'How do I see who is in the chat right now?',
        'How do I delete a message that I wrote?',
        'How do I start a new line?',
      ],
      steps: [
        'Click a page at the left. Its chat opens in the middle.',
        'Choose whom you reach: [Unterseite] only the people on exactly this page, [Gesamtchat] everybody on the website.',
        'Write at the bottom and press Enter. Shift + Enter starts a new line.',
        'Who is there? A click on the number above the chat shows you.',
        'A slip? Click ⋯ at your message and choose [Eigene Nachricht löschen].',
      ],
      notes: ['Website chats are public. They keep the last 300 messages.'],
    },
    es: {
      title: 'Escribir en el chat',
      lead: 'Cada sitio web público tiene su chat. Allí encuentras a quien también lo tiene abierto.',
      questions: [
        '¿Cómo escribo en el chat?',
        '¿Qué diferencia hay entre esta página y todo el sitio?',
        '¿Cómo veo quién está ahora en el chat?',
        '¿Cómo borro un mensaje que he escrito?',
        '¿Cómo hago un salto de línea?',
      ],
      steps: [
        'Haz clic en una página a la izquierda. Su chat se abre en el centro.',
        'Elige a quién llegas: [Unterseite] solo a la gente de esa página exacta, [Gesamtchat] a todos los del sitio web.',
        'Escribe abajo y pulsa Intro. Mayús + Intro empieza una línea nueva.',
        '¿Quién está? Un clic en el número de encima del chat te lo muestra.',
        '¿Te has equivocado? Haz clic en ⋯ junto a tu mensaje y elige [Eigene Nachricht löschen].',
      ],
      notes: ['Los chats de los sitios son públicos. Guardan los últimos 300 mensajes.'],
    },
    fr: {
      title: 'Écrire dans un chat',
      lead: 'Chaque site public a son chat. Tu y rencontres ceux qui l’ont ouvert en ce moment.',
      questions: [
        'Comment écrire dans le chat ?',
        'Quelle est la différence entre cette page et tout le site ?',
        'Comment voir qui est dans le chat ?',
        'Comment supprimer un message que j’ai écrit ?',
        'Comment aller à la ligne ?',
      ],
      steps: [
        'Clique sur une page à gauche. Son chat s’ouvre au milieu.',
        'Choisis qui te lit : [Unterseite], seulement les gens sur cette page précise ; [Gesamtchat], tous ceux du site.',
        'Écris en bas et appuie sur Entrée. Maj + Entrée commence une nouvelle ligne.',
        'Qui est là ? Un clic sur le nombre au-dessus du chat te le montre.',
        'Une faute ? Clique sur ⋯ près de ton message et choisis [Eigene Nachricht löschen].',
      ],
      notes: ['Les chats des sites sont publics. Ils gardent les 300 derniers messages.'],
    },
  },
  {
    id: 'private-chats',
    under: 'chat',
    de: {
      title: 'Privat und in Gruppen schreiben',
      lead: 'Persönliche Chats und Gruppen gehören nur ihren Mitgliedern und bleiben gespeichert. Du brauchst dafür ein Konto.',
      questions: [
        'Wie schreibe ich jemandem privat?',
        'Wie erstelle ich eine Gruppe und lade Leute ein?',
        'Wie schicke ich eine Sprachnachricht, ein Foto oder eine Datei?',
        'Wie verlasse ich eine Gruppe?',
      ],
      steps: [
        'Klicke rechts auf [Persönlicher Chat] und gib den Benutzernamen ein.',
        'Für mehrere: [Gruppe erstellen], einen Namen vergeben, und unter [Mitglieder] mit [Mitglied einladen] Leute dazuholen.',
        'Unter dem Textfeld findest du [Datei hinzufügen] und [Sprachnachricht].',
        'Bist du selbst eingeladen, steht die Gruppe in deiner Liste: [Beitreten] oder [Ablehnen]. Hinaus geht es über [Mitglieder] und [Gruppe verlassen].',
      ],
    },
    en: {
      title: 'Write in private and in groups',
      lead: 'Personal chats and groups belong to their members alone, and stay stored. You need an account for them.',
      questions: [
        'How do I write to somebody in private?',
        'How do I create a group and invite people?',
        'How do I send a voice message, a photo or a file?',
        'How do I leave a group?',
      ],
      steps: [
        'Click [Persönlicher Chat] at the right and type the user name.',
        'For several people: [Gruppe erstellen], give it a name, and bring people in under [Mitglieder] with [Mitglied einladen].',
        'Below the text field you find [Datei hinzufügen] and [Sprachnachricht].',
        'When you are invited yourself, the group stands in your list: [Beitreten] or [Ablehnen]. The way out is [Mitglieder], then [Gruppe verlassen].',
      ],
    },
    es: {
      title: 'Escribir en privado y en grupos',
      lead: 'Los chats personales y los grupos son solo de sus miembros y quedan guardados. Para ellos necesitas una cuenta.',
      questions: [
        '¿Cómo escribo a alguien en privado?',
        '¿Cómo creo un grupo e invito a gente?',
        '¿Cómo envío un mensaje de voz, una foto o un archivo?',
        '¿Cómo salgo de un grupo?',
      ],
      steps: [
        'Haz clic a la derecha en [Persönlicher Chat] y escribe el nombre de usuario.',
        'Para varias personas: [Gruppe erstellen], ponle un nombre e invita en [Mitglieder] con [Mitglied einladen].',
        'Debajo del campo de texto encuentras [Datei hinzufügen] y [Sprachnachricht].',
        'Si te invitan a ti, el grupo aparece en tu lista: [Beitreten] o [Ablehnen]. Para salir, [Mitglieder] y luego [Gruppe verlassen].',
      ],
    },
    fr: {
      title: 'Écrire en privé et en groupe',
      lead: 'Les chats privés et les groupes n’appartiennent qu’à leurs membres et restent enregistrés. Il te faut un compte.',
      questions: [
        'Comment écrire à quelqu’un en privé ?',
        'Comment créer un groupe et inviter des gens ?',
        'Comment envoyer un message vocal, une photo ou un fichier ?',
        'Comment quitter un groupe ?',
      ],
      steps: [
        'Clique à droite sur [Persönlicher Chat] et saisis le nom d’utilisateur.',
        'À plusieurs : [Gruppe erstellen], donne-lui un nom, puis invite sous [Mitglieder] avec [Mitglied einladen].',
        'Sous le champ de texte, tu trouves [Datei hinzufügen] et [Sprachnachricht].',
        'Si on t’invite, le groupe figure dans ta liste : [Beitreten] ou [Ablehnen]. Pour en sortir, [Mitglieder], puis [Gruppe verlassen].',
      ],
    },
  },
  {
    id: 'guest-lifecycle',
    under: 'chat',
    de: {
      title: 'Als Gast dabei sein',
      lead: 'Ohne Konto liest du alles Öffentliche und schreibst in den Chats der Webseiten mit.',
      questions: [
        'Was kann ich als Gast ohne Konto tun?',
        'Wie ändere ich meinen Gastnamen?',
        'Was bedeutet „Inaktiver Gast“?',
      ],
      steps: [
        'Schreib einfach los: in jedem [Webseiten-Chat] und rechts unten in [Alle Chats].',
        'Deinen Namen änderst du in den [Einstellungen] unter [Dein Anzeigename]. Bestätige mit [Einstellungen speichern].',
        'Bist du länger weg, steht an deinen Nachrichten „Inaktiver Gast“. Sie bleiben erhalten.',
        'Beiträge, Freunde und persönliche Chats gehören zu einem Konto. Es ist kostenlos: [Anmelden / Konto erstellen].',
      ],
    },
    en: {
      title: 'Take part as a guest',
      lead: 'Without an account you read all that is public, and write in the chats of websites.',
      questions: [
        'What can I do as a guest without an account?',
        'How do I change my guest name?',
        'What does “Inactive guest” mean?',
      ],
      steps: [
        'Just write: in every [Webseiten-Chat], and in [Alle Chats] at the bottom right.',
        'Change your name in the [Einstellungen] under [Dein Anzeigename], and confirm with [Einstellungen speichern].',
        'When you have been away for longer, your messages say “Inactive guest”. They stay.',
        'Posts, friends and personal chats belong to an account. It is free: [Anmelden / Konto erstellen].',
      ],
    },
    es: {
      title: 'Participar como invitado',
      lead: 'Sin cuenta lees todo lo público y escribes en los chats de los sitios web.',
      questions: [
        '¿Qué puedo hacer como invitado sin cuenta?',
        '¿Cómo cambio mi nombre de invitado?',
        '¿Qué significa «Invitado inactivo»?',
      ],
      steps: [
        'Escribe sin más: en cada [Webseiten-Chat] y, abajo a la derecha, en [Alle Chats].',
        'Cambia tu nombre en los [Einstellungen], en [Dein Anzeigename], y confirma con [Einstellungen speichern].',
        'Si pasas tiempo fuera, tus mensajes dicen «Invitado inactivo». Se conservan.',
        'Las publicaciones, los amigos y los chats personales son de una cuenta. Es gratis: [Anmelden / Konto erstellen].',
      ],
    },
    fr: {
      title: 'Participer en tant qu’invité',
      lead: 'Sans compte, tu lis tout ce qui est public et tu écris dans les chats des sites.',
      questions: [
        'Que puis-je faire en tant qu’invité, sans compte ?',
        'Comment changer mon nom d’invité ?',
        'Que signifie « Invité inactif » ?',
      ],
      steps: [
        'Écris, tout simplement : dans chaque [Webseiten-Chat] et, en bas à droite, dans [Alle Chats].',
        'Change ton nom dans les [Einstellungen], sous [Dein Anzeigename], et confirme avec [Einstellungen speichern].',
        'Si tu t’absentes longtemps, tes messages indiquent « Invité inactif ». Ils restent.',
        'Les publications, les amis et les chats privés vont avec un compte. Il est gratuit : [Anmelden / Konto erstellen].',
      ],
    },
  },
  {
    id: 'blockieren',
    under: 'chat',
    de: {
      title: 'Jemanden blockieren oder melden',
      lead: 'Wer dich stört, verschwindet mit einem Klick. Was gegen die Regeln verstößt, prüft das Tivora-Team.',
      questions: [
        'Wie blockiere ich jemanden?',
        'Wie melde ich einen Beitrag, Spam oder eine Beleidigung?',
        'Wie hebe ich eine Blockierung wieder auf?',
        'Ich wurde gesperrt, was kann ich tun?',
      ],
      steps: [
        'Klicke auf den Namen der Person und wähle [Blockieren]. Du siehst dann nicht mehr, was sie schreibt.',
        'Um etwas zu melden, klicke daneben auf ⋯ und wähle [Inhalt melden]. Nenne den Grund und klicke auf [Meldung senden].',
        'Rückgängig machst du es im Second Layer unter [Meine Ansicht], bei [Blockierte Nutzer].',
        'Wurdest du selbst ausgesperrt? Im Fenster deines Kontos führt [Sperre & Einspruch] zu Grund und Einspruch.',
      ],
    },
    en: {
      title: 'Block or report somebody',
      lead: 'Whoever bothers you is gone with a click. What breaks the rules is looked at by the Tivora team.',
      questions: [
        'How do I block somebody?',
        'How do I report a post, spam or an insult?',
        'How do I unblock somebody?',
        'I have been banned, what can I do?',
      ],
      steps: [
        'Click the person’s name and choose [Blockieren]. You no longer see what they write.',
        'To report something, click ⋯ beside it and choose [Inhalt melden]. Give the reason and click [Meldung senden].',
        'To undo it, open [Meine Ansicht] in the Second Layer and look under [Blockierte Nutzer].',
        'Were you shut out yourself? In your account’s window, [Sperre & Einspruch] leads to the reason and to your appeal.',
      ],
    },
    es: {
      title: 'Bloquear o denunciar a alguien',
      lead: 'Quien te moleste desaparece con un clic. Lo que incumple las normas lo revisa el equipo de Tivora.',
      questions: [
        '¿Cómo bloqueo a alguien?',
        '¿Cómo denuncio una publicación, spam o un insulto?',
        '¿Cómo desbloqueo a alguien?',
        'Me han bloqueado el acceso, ¿qué puedo hacer?',
      ],
      steps: [
        'Haz clic en el nombre de la persona y elige [Blockieren]. Ya no ves lo que escribe.',
        'Para denunciar algo, haz clic en ⋯ a su lado y elige [Inhalt melden]. Indica el motivo y haz clic en [Meldung senden].',
        'Para deshacerlo, abre [Meine Ansicht] en el Second Layer y mira en [Blockierte Nutzer].',
        '¿Te han cerrado el acceso a ti? En la ventana de tu cuenta, [Sperre & Einspruch] lleva al motivo y a tu recurso.',
      ],
    },
    fr: {
      title: 'Bloquer ou signaler quelqu’un',
      lead: 'Qui te dérange disparaît en un clic. Ce qui enfreint les règles est examiné par l’équipe de Tivora.',
      questions: [
        'Comment bloquer quelqu’un ?',
        'Comment signaler une publication, du spam ou une insulte ?',
        'Comment débloquer quelqu’un ?',
        'J’ai été exclu, que puis-je faire ?',
      ],
      steps: [
        'Clique sur le nom de la personne et choisis [Blockieren]. Tu ne vois plus ce qu’elle écrit.',
        'Pour signaler quelque chose, clique sur ⋯ à côté et choisis [Inhalt melden]. Indique la raison et clique sur [Meldung senden].',
        'Pour revenir en arrière, ouvre [Meine Ansicht] dans le Second Layer et regarde sous [Blockierte Nutzer].',
        'Ton propre accès est bloqué ? Dans la fenêtre de ton compte, [Sperre & Einspruch] mène à la raison et à ton recours.',
      ],
    },
  },
];
