/** What a friend who is invited needs: the letter and its preview say the same, in German. */
export const WAY_IN =
  'Kostenlos und ohne Registrierung, mit der Tivora-App für Windows. Öffentliche Webseiten-Chats und Second Layer an einem Ort. Für persönliche und Gruppenunterhaltungen brauchst du ein kostenloses Konto. Das Browser-Plugin ist optional.';
