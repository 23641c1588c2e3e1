// The window as one likes it, and the pages that one keeps.
import type { GuideSection } from './section.ts';

export const WORKSPACE: readonly GuideSection[] = [
  {
    id: 'arbeitsplatz',
    de: {
      title: 'Ansichten anordnen',
      lead: 'Du legst fest, was nebeneinander steht und wie viel Platz es bekommt.',
      questions: [
        'Wie ordne ich die Ansichten an?',
        'Wie tausche ich links und rechts?',
        'Wie öffne ich den Chat in einem eigenen Fenster?',
        'Ein Bereich ist verschwunden, wie bekomme ich ihn zurück?',
        'Wie stelle ich das Layout wieder her?',
      ],
      steps: [
        'Wähle oben unter [Links / Mitte] und [Rechts], was nebeneinander stehen soll.',
        'Ziehe die Linie dazwischen. Ein Doppelklick darauf teilt wieder in der Mitte.',
        'Eine Ansicht löst du über den Pfeil in ihrer Kopfzeile heraus: [In einem eigenen Fenster öffnen]. Zurück geht es mit [↙ In die App].',
        'Mit [☷ Ansicht] blendest du die Bereiche am Rand ein und aus.',
        'Alles durcheinander? [Standard] stellt die übliche Anordnung wieder her.',
      ],
    },
    en: {
      title: 'Arrange your views',
      lead: 'You decide what stands side by side, and how much room it gets.',
      questions: [
        'How do I arrange the views?',
        'How do I swap left and right?',
        'How do I open the chat in its own window?',
        'An area has disappeared, how do I get it back?',
        'How do I restore the layout?',
      ],
      steps: [
        'At the top, choose under [Links / Mitte] and [Rechts] what should stand side by side.',
        'Drag the line between them. A double click on it divides in the middle again.',
        'The arrow in a view’s head takes it out: [In einem eigenen Fenster öffnen]. [↙ In die App] brings it back.',
        '[☷ Ansicht] shows and hides the areas at the edges.',
        'Everything mixed up? [Standard] restores the usual arrangement.',
      ],
    },
    es: {
      title: 'Ordenar las vistas',
      lead: 'Tú decides qué va junto y cuánto espacio ocupa.',
      questions: [
        '¿Cómo ordeno las vistas?',
        '¿Cómo cambio la izquierda por la derecha?',
        '¿Cómo abro el chat en una ventana aparte?',
        'Ha desaparecido una zona, ¿cómo la recupero?',
        '¿Cómo restablezco el diseño de la ventana?',
      ],
      steps: [
        'Elige arriba, en [Links / Mitte] y [Rechts], qué quieres ver lado a lado.',
        'Arrastra la línea que las separa. Con un doble clic vuelve al centro.',
        'Con la flecha de la cabecera sacas una vista: [In einem eigenen Fenster öffnen]. [↙ In die App] la trae de vuelta.',
        '[☷ Ansicht] muestra y oculta las zonas de los bordes.',
        '¿Está todo revuelto? [Standard] restablece el orden habitual.',
      ],
    },
    fr: {
      title: 'Organiser les vues',
      lead: 'Tu décides de ce qui est côte à côte, et de la place que ça prend.',
      questions: [
        'Comment organiser les vues ?',
        'Comment échanger la gauche et la droite ?',
        'Comment ouvrir le chat dans une fenêtre séparée ?',
        'Une zone a disparu, comment la retrouver ?',
        'Comment rétablir la disposition ?',
      ],
      steps: [
        'En haut, choisis sous [Links / Mitte] et [Rechts] ce qui doit être côte à côte.',
        'Fais glisser la ligne entre les deux. Un double-clic la remet au milieu.',
        'La flèche dans l’en-tête d’une vue la détache : [In einem eigenen Fenster öffnen]. [↙ In die App] la ramène.',
        '[☷ Ansicht] affiche et masque les zones du bord.',
        'Tout est mélangé ? [Standard] rétablit la disposition habituelle.',
      ],
    },
  },
  {
    id: 'webseiten',
    under: 'arbeitsplatz',
    de: {
      title: 'Webseiten in der App ansehen',
      lead: 'Die Adresszeile führt zu jeder öffentlichen Seite, samt Chat und Second Layer.',
      questions: [
        'Wie sehe ich eine Webseite direkt in der App an?',
        'Wie zeige ich Webseite und Chat nebeneinander?',
        'Wie öffne ich die Seite in meinem Browser?',
      ],
      steps: [
        'Gib oben eine Webadresse ein und drücke Enter.',
        'Die Knöpfe daneben bestimmen, was du siehst: die Webseite selbst, den [Second Layer], den Chat oder [Beides].',
        'Der Pfeil am Ende der Zeile bringt dich hinaus: [Im Browser öffnen].',
      ],
      notes: ['Was in der App nicht geht, etwa manche Auswahlfelder, geht immer in deinem eigenen Browser.'],
    },
    en: {
      title: 'View websites in the app',
      lead: 'The address bar leads to every public page, with its chat and its Second Layer.',
      questions: [
        'How do I view a website right in the app?',
        'How do I show website and chat side by side?',
        'How do I open the page in my browser?',
      ],
      steps: [
        'Type a web address at the top and press Enter.',
        'The buttons beside it decide what you see: the website itself, the [Second Layer], the chat or [Beides].',
        'The arrow at the end of the bar leads outside: [Im Browser öffnen].',
      ],
      notes: ['What doesn’t work in the app, such as some pickers, always works in your own browser.'],
    },
    es: {
      title: 'Ver sitios web en la app',
      lead: 'La barra de direcciones lleva a cualquier página pública, con su chat y su Second Layer.',
      questions: [
        '¿Cómo veo un sitio web directamente en la app?',
        '¿Cómo muestro el sitio y el chat uno al lado del otro?',
        '¿Cómo abro la página en mi navegador?',
      ],
      steps: [
        'Escribe arriba una dirección web y pulsa Intro.',
        'Los botones de al lado deciden qué ves: el sitio, el [Second Layer], el chat o [Beides].',
        'La flecha del final de la barra te lleva fuera: [Im Browser öffnen].',
      ],
      notes: ['Lo que no funciona en la app, como algunos selectores, funciona siempre en tu propio navegador.'],
    },
    fr: {
      title: 'Voir des sites dans l’app',
      lead: 'La barre d’adresse mène à toute page publique, avec son chat et son Second Layer.',
      questions: [
        'Comment voir un site directement dans l’app ?',
        'Comment afficher le site et le chat côte à côte ?',
        'Comment ouvrir la page dans mon navigateur ?',
      ],
      steps: [
        'Saisis une adresse en haut et appuie sur Entrée.',
        'Les boutons à côté décident de ce que tu vois : le site, le [Second Layer], le chat ou [Beides].',
        'La flèche au bout de la barre mène dehors : [Im Browser öffnen].',
      ],
      notes: ['Ce qui ne marche pas dans l’app, comme certains sélecteurs, marche toujours dans ton navigateur.'],
    },
  },
  {
    id: 'favoriten',
    under: 'arbeitsplatz',
    de: {
      title: 'Webseiten merken',
      lead: 'Gespeicherte Seiten bleiben in der Liste, auch wenn ihr Tab längst geschlossen ist.',
      questions: [
        'Wie speichere ich eine Webseite als Favorit?',
        'Wo finde ich meine Favoriten?',
        'Wie lege ich Ordner an und verschiebe Seiten hinein?',
        'Wie entferne ich eine Webseite aus der Liste?',
      ],
      steps: [
        'Zeige links auf die Seite, klicke auf ⋯ und wähle [☆ Favorit speichern / entfernen].',
        'Oben zeigt [☆ Favoriten] alles, was du behalten hast. [Öffnen] bringt dich hin, [Entfernen] nimmt es aus der Liste.',
        'Lege dort mit [Ordner erstellen] Ordner an. In welchem eine Seite liegt, wählst du neben ihrem Namen.',
      ],
      notes: ['Mit einem Konto findest du sie auf allen Geräten. Als Gast bleiben sie auf diesem.'],
    },
    en: {
      title: 'Keep websites',
      lead: 'Favourites stay in the list, even when their tab has long been closed.',
      questions: [
        'How do I save a website as a favourite or bookmark?',
        'Where do I find my favourites?',
        'How do I create folders and move pages into them?',
        'How do I remove a website from the list?',
      ],
      steps: [
        'Point at the page at the left, click ⋯ and choose [☆ Favorit speichern / entfernen].',
        '[☆ Favoriten] at the top shows all that you kept. [Öffnen] takes you there, [Entfernen] takes it off the list.',
        'Create folders there with [Ordner erstellen]. Beside each page’s name you choose its folder.',
      ],
      notes: ['With an account you find them on all your devices. As a guest they stay on this one.'],
    },
    es: {
      title: 'Guardar sitios web',
      lead: 'Los favoritos siguen en la lista aunque su pestaña lleve tiempo cerrada.',
      questions: [
        '¿Cómo guardo un sitio web como favorito?',
        '¿Dónde encuentro mis favoritos?',
        '¿Cómo creo carpetas y muevo páginas a ellas?',
        '¿Cómo quito un sitio web de la lista?',
      ],
      steps: [
        'Señala la página a la izquierda, haz clic en ⋯ y elige [☆ Favorit speichern / entfernen].',
        'Arriba, [☆ Favoriten] muestra todo lo que has guardado. [Öffnen] te lleva allí, [Entfernen] lo quita de la lista.',
        'Crea allí carpetas con [Ordner erstellen]. Junto al nombre de cada página eliges su carpeta.',
      ],
      notes: ['Con una cuenta los encuentras en todos tus dispositivos. Como invitado se quedan en este.'],
    },
    fr: {
      title: 'Garder des sites',
      lead: 'Les favoris restent dans la liste, même quand leur onglet est fermé depuis longtemps.',
      questions: [
        'Comment enregistrer un site comme favori ?',
        'Où trouver mes favoris ?',
        'Comment créer des dossiers et y ranger des pages ?',
        'Comment retirer un site de la liste ?',
      ],
      steps: [
        'Pointe sur la page à gauche, clique sur ⋯ et choisis [☆ Favorit speichern / entfernen].',
        'En haut, [☆ Favoriten] montre tout ce que tu as gardé. [Öffnen] t’y mène, [Entfernen] le retire de la liste.',
        'Crées-y des dossiers avec [Ordner erstellen]. À côté du nom de chaque page, tu choisis son dossier.',
      ],
      notes: ['Avec un compte, tu les retrouves sur tous tes appareils. En tant qu’invité, ils restent sur celui-ci.'],
    },
  },
  {
    id: 'tastatur',
    under: 'arbeitsplatz',
    de: {
      title: 'Ohne Maus',
      lead: 'Alles in der App lässt sich auch mit der Tastatur erreichen.',
      questions: [
        'Wie bediene ich die App mit der Tastatur?',
        'Welche Tasten und Tastenkürzel gibt es?',
        'Wie komme ich ohne Maus aus einer Webseite heraus?',
      ],
      steps: [
        'F6 führt von überall in die Adresszeile, auch aus einer Webseite heraus.',
        'Von dort geht es mit der Tabulatortaste weiter: zur Webseite, zum [Second Layer], zum Chat, so wie sie nebeneinanderstehen.',
        'Durch Listen, Nachrichten und Reihen von Knöpfen gehst du mit den Pfeiltasten. Die Tabulatortaste führt an ihnen vorbei.',
      ],
      notes: ['Strg und + oder − macht alles größer oder kleiner, Strg und 0 wieder wie zuvor.'],
    },
    en: {
      title: 'Without a mouse',
      lead: 'Everything in the app can be reached by keyboard, too.',
      questions: [
        'How do I use the app with the keyboard?',
        'Which keys and shortcuts are there?',
        'How do I get out of a website without a mouse?',
      ],
      steps: [
        'F6 takes you to the address bar from anywhere, even out of a website.',
        'From there, Tab leads on: to the website, the [Second Layer] and the chat, in the order in which they stand side by side.',
        'Lists, messages and rows of buttons are walked with the arrow keys. Tab passes them by.',
      ],
      notes: ['Ctrl and + or − makes everything larger or smaller, Ctrl and 0 brings back the usual size.'],
    },
    es: {
      title: 'Sin ratón',
      lead: 'A todo lo que hay en la aplicación se llega también con el teclado.',
      questions: [
        '¿Cómo uso la aplicación con el teclado?',
        '¿Qué teclas y atajos hay?',
        '¿Cómo salgo de un sitio web sin ratón?',
      ],
      steps: [
        'F6 te lleva desde cualquier lugar a la barra de direcciones, también desde dentro de un sitio web.',
        'Desde allí sigues con el tabulador: al sitio web, al [Second Layer] y al chat, en el orden en que están uno junto a otro.',
        'Las listas, los mensajes y las filas de botones se recorren con las flechas. El tabulador pasa de largo.',
      ],
      notes: ['Ctrl y + o − lo hace todo más grande o más pequeño; Ctrl y 0 vuelve al tamaño habitual.'],
    },
    fr: {
      title: 'Sans souris',
      lead: 'Tout dans l’application est aussi accessible au clavier.',
      questions: [
        'Comment utiliser l’application au clavier ?',
        'Quelles touches et quels raccourcis y a-t-il ?',
        'Comment sortir d’un site sans souris ?',
      ],
      steps: [
        'F6 te mène de partout à la barre d’adresse, même depuis l’intérieur d’un site.',
        'De là, la touche Tab mène plus loin : au site, au [Second Layer], au chat, dans l’ordre où ils sont côte à côte.',
        'Les listes, les messages et les rangées de boutons se parcourent avec les flèches. La touche Tab passe à côté.',
      ],
      notes: ['Ctrl et + ou − agrandit ou réduit tout, Ctrl et 0 rétablit la taille habituelle.'],
    },
  },
];
