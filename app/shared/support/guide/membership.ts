// Who supports Tivora, and who speaks for an institution.
import type { GuideSection } from './section.ts';

export const MEMBERSHIP: readonly GuideSection[] = [
  {
    id: 'verified-membership',
    under: 'profile',
    de: {
      title: 'Verifizierte Mitgliedschaft',
      lead: 'Du unterstützt Tivora mit einem kleinen Monatsbeitrag und zeigst, dass hinter deinem Namen ein echter Mensch steht.',
      questions: [
        'Was ist die verifizierte Mitgliedschaft und was kostet sie?',
        'Wie bekomme ich das Häkchen „Verifiziert“?',
        'Wie kündige ich mein Abo?',
        'Wo finde ich meine Rechnungen?',
      ],
      steps: [
        'Klicke links unten auf deinen Namen und dann auf [Verifizierte Mitgliedschaft].',
        'Das Fenster zeigt drei Schritte: Identität bestätigen, bezahlen, verifiziert sichtbar sein. Der nächste ist hervorgehoben.',
        'Beides geschieht auf der Seite des jeweiligen Anbieters. Danach steht „✓ Verifiziert“ bei deinem Namen.',
        'Rechnungen und Kündigung findest du im selben Fenster. Gekündigt wird zum Ende des bezahlten Zeitraums.',
      ],
    },
    en: {
      title: 'Verified membership',
      lead: 'You support Tivora with a small monthly sum, and show that a real person stands behind your name.',
      questions: [
        'What is verified membership, and what does it cost?',
        'How do I get the “Verified” mark?',
        'How do I cancel my subscription?',
        'Where do I find my invoices?',
      ],
      steps: [
        'Click your name at the bottom left, then [Verifizierte Mitgliedschaft].',
        'The window shows three steps: confirm who you are, pay, be visibly verified. The next one is highlighted.',
        'Both happen on the page of the provider in charge. Then “✓ Verified” stands beside your name.',
        'You find invoices and the way to cancel in the same window. It ends with the time that is paid for.',
      ],
    },
    es: {
      title: 'Membresía verificada',
      lead: 'Apoyas a Tivora con una pequeña cuota mensual y demuestras que detrás de tu nombre hay una persona real.',
      questions: [
        '¿Qué es la membresía verificada y cuánto cuesta?',
        '¿Cómo consigo la marca «Verificado»?',
        '¿Cómo cancelo mi suscripción?',
        '¿Dónde están mis facturas?',
      ],
      steps: [
        'Haz clic abajo a la izquierda en tu nombre y luego en [Verifizierte Mitgliedschaft].',
        'La ventana muestra tres pasos: confirmar tu identidad, pagar y aparecer como verificado. El siguiente está resaltado.',
        'Las dos cosas se hacen en la página del proveedor correspondiente. Después aparece la marca de verificado junto a tu nombre.',
        'En la misma ventana están las facturas y la cancelación. Termina al acabar el periodo pagado.',
      ],
    },
    fr: {
      title: 'Adhésion vérifiée',
      lead: 'Tu soutiens Tivora par une petite somme mensuelle, et tu montres qu’une vraie personne se tient derrière ton nom.',
      questions: [
        'Qu’est-ce que l’adhésion vérifiée, et combien coûte-t-elle ?',
        'Comment obtenir la marque « Vérifié » ?',
        'Comment résilier mon abonnement ?',
        'Où trouver mes factures ?',
      ],
      steps: [
        'Clique sur ton nom en bas à gauche, puis sur [Verifizierte Mitgliedschaft].',
        'La fenêtre montre trois étapes : confirmer ton identité, payer, être visiblement vérifié. La prochaine est mise en avant.',
        'Les deux se font sur la page du prestataire concerné. La marque de vérification apparaît ensuite près de ton nom.',
        'Les factures et la résiliation se trouvent dans la même fenêtre. L’adhésion s’arrête à la fin de la période payée.',
      ],
    },
  },
  {
    id: 'company-representatives',
    under: 'profile',
    de: {
      title: 'Für eine Firma auftreten',
      lead: 'Du sprichst als Person im Namen deiner Firma, deines Vereins oder deiner Behörde, und alle sehen das bei deinem Namen.',
      questions: [
        'Wie trete ich als Vertreter einer Firma auf?',
        'Kann sich mein Verein oder Unternehmen anmelden?',
        'Wie kennzeichne ich mein Konto für eine Institution?',
      ],
      steps: [
        'Melde dich mit deinem persönlichen Konto an.',
        'Klicke links unten auf deinen Namen, dann auf [Anmeldung & Sicherheit]. Auf der Kontoseite steht [Unternehmen & Institution].',
        'Klicke dort auf [Einrichten], trage die Institution ein und bestätige mit [Institutionszugang erstellen].',
      ],
      notes: ['Jede Person verwendet ihr eigenes Konto. Gemeinsame Zugänge gibt es nicht.'],
    },
    en: {
      title: 'Act for a company',
      lead: 'You speak as a person on behalf of your company, association or authority, and everybody sees that beside your name.',
      questions: [
        'How do I act as the representative of a company?',
        'Can my association or business sign up?',
        'How do I mark my account for an institution?',
      ],
      steps: [
        'Sign in with your personal account.',
        'Click your name at the bottom left, then [Anmeldung & Sicherheit]. The account page has [Unternehmen & Institution].',
        'Click [Einrichten] there, enter the institution and confirm with [Institutionszugang erstellen].',
      ],
      notes: ['Each person uses an account of their own. There are no shared ones.'],
    },
    es: {
      title: 'Actuar en nombre de una empresa',
      lead: 'Hablas como persona en nombre de tu empresa, asociación u organismo, y todos lo ven junto a tu nombre.',
      questions: [
        '¿Cómo actúo como representante de una empresa?',
        '¿Puede registrarse mi asociación o negocio?',
        '¿Cómo marco mi cuenta para una institución?',
      ],
      steps: [
        'Inicia sesión con tu cuenta personal.',
        'Haz clic abajo a la izquierda en tu nombre y luego en [Anmeldung & Sicherheit]. En la página de la cuenta está [Unternehmen & Institution].',
        'Haz clic allí en [Einrichten], escribe los datos de la institución y confirma con [Institutionszugang erstellen].',
      ],
      notes: ['Cada persona usa su propia cuenta. No hay accesos compartidos.'],
    },
    fr: {
      title: 'Agir pour une entreprise',
      lead: 'Tu parles en tant que personne, au nom de ton entreprise, association ou administration, et chacun le voit près de ton nom.',
      questions: [
        'Comment agir en tant que représentant d’une entreprise ?',
        'Mon association ou ma société peut-elle s’inscrire ?',
        'Comment marquer mon compte pour une institution ?',
      ],
      steps: [
        'Connecte-toi avec ton compte personnel.',
        'Clique sur ton nom en bas à gauche, puis sur [Anmeldung & Sicherheit]. La page du compte contient [Unternehmen & Institution].',
        'Clique là sur [Einrichten], saisis l’institution et confirme avec [Institutionszugang erstellen].',
      ],
      notes: ['Chaque personne utilise son propre compte. Il n’y a pas d’accès partagé.'],
    },
  },
  {
    id: 'organizations-0640',
    under: 'profile',
    de: {
      title: 'Vertreter einer Institution verwalten',
      lead: 'Wer einen Institutionszugang verwaltet, holt weitere Vertreter dazu und hält die Angaben aktuell.',
      questions: [
        'Wie lade ich weitere Vertreter oder Mitarbeiter meiner Firma ein?',
        'Wie ändere ich Namen oder Farbe unserer Institution?',
        'Wie nehme ich eine Einladung als Vertreter an?',
      ],
      steps: [
        'Öffne deine Kontoseite mit [Anmeldung & Sicherheit] und klicke unter [Unternehmen & Institution] auf [Verwalten].',
        'Klappe [Stammdaten und weitere Vertreter verwalten] auf, gib einen Benutzernamen ein und klicke auf [Vertreter einladen].',
        'Die eingeladene Person bestätigt am selben Ort: [Einladung als berechtigter Vertreter annehmen].',
        'Angaben änderst du dort auch. [Institutionsangaben speichern] schließt es ab.',
      ],
    },
    en: {
      title: 'Manage an institution’s representatives',
      lead: 'Whoever manages an institution’s access brings in further representatives and keeps the details up to date.',
      questions: [
        'How do I invite further representatives or employees of my company?',
        'How do I change our institution’s name or colour?',
        'How do I accept an invitation as a representative?',
      ],
      steps: [
        'Open your account page with [Anmeldung & Sicherheit], and click [Verwalten] under [Unternehmen & Institution].',
        'Unfold [Stammdaten und weitere Vertreter verwalten], type a user name and click [Vertreter einladen].',
        'The invited person confirms in the same place: [Einladung als berechtigter Vertreter annehmen].',
        'You change the details there, too. [Institutionsangaben speichern] completes it.',
      ],
    },
    es: {
      title: 'Gestionar los representantes de una institución',
      lead: 'Quien gestiona el acceso de una institución incorpora a más representantes y mantiene los datos al día.',
      questions: [
        '¿Cómo invito a más representantes o empleados de mi empresa?',
        '¿Cómo cambio el nombre o el color de nuestra institución?',
        '¿Cómo acepto una invitación como representante?',
      ],
      steps: [
        'Abre la página de tu cuenta con [Anmeldung & Sicherheit] y haz clic en [Verwalten] en [Unternehmen & Institution].',
        'Despliega [Stammdaten und weitere Vertreter verwalten], escribe un nombre de usuario y haz clic en [Vertreter einladen].',
        'La persona invitada confirma en el mismo sitio: [Einladung als berechtigter Vertreter annehmen].',
        'Allí también cambias los datos. [Institutionsangaben speichern] lo completa.',
      ],
    },
    fr: {
      title: 'Gérer les représentants d’une institution',
      lead: 'Qui gère l’accès d’une institution fait venir d’autres représentants et tient les informations à jour.',
      questions: [
        'Comment inviter d’autres représentants ou employés de mon entreprise ?',
        'Comment changer le nom ou la couleur de notre institution ?',
        'Comment accepter une invitation en tant que représentant ?',
      ],
      steps: [
        'Ouvre la page de ton compte avec [Anmeldung & Sicherheit] et clique sur [Verwalten] sous [Unternehmen & Institution].',
        'Déplie [Stammdaten und weitere Vertreter verwalten], saisis un nom d’utilisateur et clique sur [Vertreter einladen].',
        'La personne invitée confirme au même endroit : [Einladung als berechtigter Vertreter annehmen].',
        'Tu y modifies aussi les informations. [Institutionsangaben speichern] termine l’opération.',
      ],
    },
  },
];
