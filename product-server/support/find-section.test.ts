import assert from 'node:assert/strict';
import { test } from 'node:test';
import { findSections } from './find-section.ts';

/**
 * Questions as people type them: the section that helps, and how they ask for it in German, English, Spanish and
 * French.
 */
const ASKED: readonly (readonly [id: string, de: string, en: string, es: string, fr: string])[] = [
  ['app', 'wie fängt man hier an', 'how do i get started', 'por dónde empiezo', 'par où commencer'],
  [
    'app',
    'Was macht man mit Tivora, wozu dient es?',
    'what is this app for',
    '¿Para qué sirve esta aplicación?',
    'à quoi sert cette application',
  ],
  ['kostenlos-starten', 'neues konto anlegen', 'I want to sign up', 'quiero registrarme', 'je veux créer un compte'],
  ['kostenlos-starten', 'kostet das was?', 'is it free?', '¿es gratis?', 'c’est gratuit ?'],
  [
    'browser',
    'wo krieg ich das plugin für chrome her',
    'where do I get the chrome extension',
    'dónde descargo la extensión para chrome',
    'où télécharger l’extension pour chrome',
  ],
  [
    'browser',
    'ich finde den kopplungscode nicht',
    'where is the pairing code',
    'no encuentro el código de vinculación',
    'je ne trouve pas le code d’association',
  ],
  [
    'browser-folgen',
    'app soll automatisch dem browser tab folgen',
    'make the app follow my active tab',
    'que la app siga la pestaña activa',
    'que l’app suive l’onglet actif',
  ],
  [
    'seiten-verstecken',
    'Wie verstecke ich einen Tab, ohne den ganzen Browser zu trennen?',
    'how can I hide one of my tabs',
    '¿Cómo puedo ocultar una pestaña?',
    'comment cacher un onglet',
  ],
  [
    'seiten-verstecken',
    'ich will auf einer seite unsichtbar sein',
    'I want to be invisible on a website',
    'quiero ser invisible en una página',
    'je veux être invisible sur une page',
  ],
  [
    'menschen-und-einstellungen',
    'können andere sehen wo ich surfe',
    'can others see which pages I visit',
    '¿pueden ver los demás en qué páginas estoy?',
    'les autres voient-ils sur quelles pages je suis',
  ],
  [
    'menschen-und-einstellungen',
    'anonym mitlesen',
    'read anonymously',
    'leer de manera anónima',
    'lire de façon anonyme',
  ],
  [
    'daten',
    'welche daten werden gesammelt',
    'what data do you collect about me',
    'qué datos recopiláis',
    'quelles données sont collectées',
  ],
  [
    'daten',
    'liest ihr meinen verlauf mit?',
    'do you read my browser history',
    'leéis mi historial',
    'lisez-vous mon historique',
  ],
  [
    'arbeitsplatz',
    'links und rechts vertauschen',
    'swap the left and right side',
    'intercambiar izquierda y derecha',
    'inverser la gauche et la droite',
  ],
  [
    'arbeitsplatz',
    'chat in eigenem fenster öffnen',
    'open the chat in a separate window',
    'abrir el chat en otra ventana',
    'ouvrir le chat dans une autre fenêtre',
  ],
  [
    'favoriten',
    'seite als favorit speichern',
    'save a page to my favorites',
    'guardar una página en favoritos',
    'mettre une page en favori',
  ],
  [
    'favoriten',
    'ordner für webseiten anlegen',
    'make a folder for my websites',
    'crear una carpeta para mis sitios',
    'faire un dossier pour mes sites',
  ],
  [
    'chat',
    'Wer ist gerade im Chat?',
    'who else is in this chat',
    '¿quién está en el chat?',
    'qui est présent dans le chat',
  ],
  [
    'chat',
    'nachricht wieder löschen',
    'delete a message I sent',
    'borrar un mensaje que envié',
    'effacer un message envoyé',
  ],
  [
    'private-chats',
    'jemandem eine private nachricht schicken',
    'send someone a private message',
    'mandar un mensaje privado',
    'envoyer un message privé',
  ],
  ['private-chats', 'gruppe gründen', 'start a group chat', 'hacer un grupo', 'faire un groupe'],
  [
    'private-chats',
    'sprachnachrichten aufnehmen',
    'record a voice message',
    'grabar un mensaje de voz',
    'enregistrer un message vocal',
  ],
  [
    'guest-lifecycle',
    'was geht ohne konto als gast?',
    'what can guests do',
    'qué puede hacer un invitado',
    'que peut faire un invité',
  ],
  [
    'blockieren',
    'der typ nervt, wie blockiere ich den',
    'how to block an annoying user',
    'cómo bloquear a un usuario molesto',
    'bloquer un utilisateur pénible',
  ],
  ['blockieren', 'beleidigung melden', 'report an insulting comment', 'denunciar un insulto', 'signaler une insulte'],
  [
    'second-layer',
    'beitrag veröffentlichen',
    'publish a post',
    'publicar algo en una página',
    'publier un article sur une page',
  ],
  [
    'second-layer',
    'was bedeutet second layer',
    'what does second layer mean',
    'qué significa second layer',
    'que veut dire second layer',
  ],
  [
    'bewerten',
    'sterne für eine seite vergeben',
    'give a site stars',
    'dar estrellas a un sitio',
    'donner des étoiles à un site',
  ],
  [
    'suchen',
    'alte nachricht wiederfinden',
    'find an old message again',
    'encontrar un mensaje antiguo',
    'retrouver un vieux message',
  ],
  [
    'teilen-und-entwuerfe',
    'mein entwurf ist verschwunden',
    'my draft disappeared',
    'mi borrador ha desaparecido',
    'mon brouillon a disparu',
  ],
  [
    'profile',
    'profilfoto ändern',
    'change my profile photo',
    'cambiar la foto del perfil',
    'changer la photo du profil',
  ],
  ['anmeldung', 'passwort vergessen!!', 'forgot password', 'olvidé la contraseña', 'mot de passe oublié'],
  [
    'anmeldung',
    'wie logge ich mich aus / abmelden',
    'how to log out',
    'cómo cierro la sesión',
    'comment se déconnecter',
  ],
  ['konto-loeschen', 'konto löschen', 'delete my account', 'borrar mi cuenta', 'effacer mon compte'],
  ['online-freunde', 'freunde hinzufügen', 'add a friend', 'añadir un amigo', 'ajouter un ami'],
  [
    'updates',
    'neue version installieren',
    'install the latest version',
    'instalar la última versión',
    'installer la dernière version',
  ],
  [
    'hilfe-9',
    'benachrichtigungston abschalten',
    'turn off notification sounds',
    'quitar el sonido de las notificaciones',
    'désactiver le son des notifications',
  ],
  [
    'hilfe-10',
    'meine tabs werden nicht angezeigt',
    'my tabs are not showing up',
    'no salen mis pestañas',
    'mes onglets ne s’affichent pas',
  ],
  ['hilfe-10', 'die app hängt sich auf', 'the app freezes', 'la aplicación se congela', 'l’application se fige'],
  ['rueckmeldung', 'fehler melden', 'report a bug', 'informar de un error', 'signaler un bug'],
  [
    'sprache',
    'auf englisch umstellen, sprache ändern',
    'switch the language to German',
    'poner la app en otro idioma',
    'mettre l’app dans une autre langue',
  ],
  ['sprache', 'dunkelmodus', 'dark mode', 'modo oscuro', 'mode sombre'],
];

/** Questions about which the guide has nothing. */
const OTHERWISE = [
  ['Was schreiben die Leute über Balkontomaten?', 'Schmeckt das Kartoffelbrot?', 'asdf'],
  ['what do people think about the lunar eclipse', 'does anybody know a good potato bread'],
  ['¿Qué opinan del eclipse de luna?', '¿Alguien conoce una ruta por el Falkengrat?'],
  ['que pensent les gens de l’éclipse de lune', 'quelqu’un connaît-il une recette de pain'],
] as const;

test('everyday questions find their section, in no time, and others find none', () => {
  for (const [at, language] of (['de', 'en', 'es', 'fr'] as const).entries()) {
    // What else runs on the machine doesn't count.
    const begun = process.threadCpuUsage().user;
    const wrong = ASKED.flatMap(([id, ...questions]) => {
      const question = questions[at] ?? '';
      const found = findSections(question, language)[0]?.section.id;
      return found === id ? [] : [`${question} → ${found} instead of ${id}`];
    });
    assert.ok(wrong.length <= ASKED.length / 10, `${language}: ${wrong.join('\n')}`);
    assert.ok((process.threadCpuUsage().user - begun) / 1000 / ASKED.length < 100);
    for (const question of OTHERWISE[at] ?? []) assert.deepEqual(findSections(question, language), [], question);
  }
});
