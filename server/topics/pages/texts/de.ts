import type { SiteTexts } from './texts'

export const de: SiteTexts = {
  articles: {
    eula: {
      title: 'Lizenz\u00adbestimmungen',
      lead: 'Die Regeln für Stavlin, auf einer Seite.',
      sections: [
        [
          'Du darfst',
          'Die App benutzen, solange du willst: für dich, mit der Familie, in der Schule oder im Verein. Sie kostet nichts.',
        ],
        [
          'Was dir gehört, bleibt deins',
          'Deine Fotos, Modelle und Scans gehören dir. Wenn du ein Foto postest oder eine Idee einsendest, darf die App es allen zeigen, die denselben Stavlin-Server benutzen. Löschst du das Foto oder dein Konto, endet diese Erlaubnis.',
        ],
        [
          'Bitte nicht',
          'Posten, was dir nicht gehört, andere stören oder an fremde Scans und Konten gehen. Mehr steht in den Community-Regeln. Wer den Server betreibt, darf solche Beiträge ausblenden und solche Konten sperren.',
        ],
        [
          'Ohne Gewähr',
          'Die App erkennt Steine gut, aber nicht fehlerfrei, und kommt so, wie sie ist. Prüfe die Teileliste, bevor du danach bestellst. Kleinteile können verschluckt werden: Halte sie von kleinen Kindern fern.',
        ],
        [
          'Zum Schluss',
          'Du kannst jederzeit aufhören: Lösche dein Konto in den Einstellungen, und alle deine Daten sind weg.',
        ],
      ],
    },
    'privacy-policy': {
      title: 'Datenschutz\u00adbestimmungen',
      lead: 'Alles liegt auf dem Server, auf dem Stavlin läuft, und nichts wird verkauft.',
      sections: [
        [
          'Was gespeichert wird',
          'Fotos deiner Steine und die Teile darauf. Dein Nutzername, dein Land und dein Profilbild. Wenn du dich anmeldest, deine E\u2011Mail-Adresse. Deine Beiträge, Modelle, Likes, gelösten Rätsel und wem du folgst. Deine Antworten auf unsere Fragen.',
          'Um Fehler zu finden, merkt sich die App auch, welche Seiten du öffnest, was du dort tust und was schiefging. Das liegt auf demselben Server und wird nach einiger Zeit gelöscht, spätestens einen Tag, nachdem du dein Konto gelöscht hast.',
          'Dein Browser behält ein Cookie, an dem der Server dein Handy wiedererkennt.',
        ],
        [
          'Wer es sieht',
          'Alle, die denselben Stavlin-Server benutzen, sehen deinen Namen, dein Bild, dein Land, deine Beiträge und Modelle, wem du folgst, wie viele Teile du gesammelt hast und deine gelösten Rätsel.',
          'Deine Scans siehst nur du, außer du überträgst sie oder teilst einen Vorschau-Link.',
          'Wer den Server betreibt, kann alles lesen, was darauf liegt.',
          'Mitteilungen kommen, wenn du sie erlaubst, verschlüsselt über den Dienst des Browser-Herstellers auf dein Handy.',
        ],
        [
          'Fotos',
          'Bevor ein Foto gespeichert wird, verliert es versteckte Angaben, zum Beispiel den Ort der Aufnahme. Auch die Steine darauf erkennt der Server selbst.',
        ],
        [
          'Du entscheidest',
          'Lösche Scans, Fotos und Beiträge, wann du willst, und sie sind weg. „Konto → Konto löschen“ entfernt alles, was dir gehört.',
        ],
      ],
    },
    'community-guidelines': {
      title: 'Community-Regeln',
      lead: 'Hier bauen Menschen jeden Alters. Fünf Dinge sorgen dafür, dass es schön bleibt.',
      sections: [
        [
          'Zeig, was du gebaut hast',
          'Ein Foto gehört zu der Idee, nach der du gebaut hast. Unterwegs etwas geändert? Umso besser.',
        ],
        ['Mach das Foto selbst', 'Bilder aus dem Netz oder aus anderen Profilen gehören nicht hierher.'],
        [
          'Keine Menschen im Bild',
          'Keine Gesichter, Adressen oder Schulnamen, auch nicht deine eigenen. Die Steine sind die Stars.',
        ],
        ['Sei nett', 'Nichts Hasserfülltes, Brutales, Sexuelles oder Gruseliges und keine Werbung.'],
        [
          'Melde, was nicht hierhergehört',
          'Öffne das Menü des Beitrags und wähle „Melden“. Du siehst ihn nicht wieder, und wer den Server betreibt, kann deine Meldung lesen. Du kannst auch alles blockieren, was jemand postet.',
        ],
      ],
    },
    about: {
      title: 'Über Stavlin',
      lead: 'Steine ausbreiten, Foto machen, etwas Neues bauen.',
      sections: [
        [
          'So geht’s',
          'Stavlin findet die Steine auf deinem Foto und zeigt, was du daraus bauen kannst, mit Anleitung Seite für Seite.',
          'Bewahre sortierte Haufen als Pockets auf, dann zählen sie alle zusammen. Mehr Steine, mehr Ideen.',
        ],
        [
          'Alles auf einem Server',
          'Die App, ihr Katalog und das Erkennen der Steine laufen auf einem einzigen Rechner, ohne Cloud. Auch ohne Internet.',
        ],
        [
          'Stein für Stein',
          'Jedes Modell ist Stein für Stein entworfen, und jedes Bild zeigt genau die Steine, die du brauchst.',
        ],
      ],
    },
    errors: {
      title: 'Wenn ein Stein nicht stimmt',
      lead: 'Das Erkennen klappt meistens, aber nicht immer. Diese Tipps helfen.',
      sections: [
        [
          'Ein besseres Foto',
          'Breite die Steine so aus, dass keiner auf einem anderen liegt. Nimm eine einfarbige Fläche, deren Farbe deine Steine nicht haben.',
          'Weiches, gleichmäßiges Licht ist am besten. Halte das Handy waagerecht über den Haufen, mit allen Steinen im Bild.',
        ],
        [
          'Falsches Teil, falsche Farbe',
          'Halte den Stein gedrückt und ändere Form oder Farbe. Die besten Vorschläge stehen vorn.',
        ],
        ['Ein Stein fehlt', 'Wähle im Menü „Steine prüfen“ und zieh einen Rahmen um den Stein.'],
        ['Das ist gar kein Stein', 'Entferne es aus dem Haufen. Dann zählt es für keine Idee mehr.'],
        [
          'Schwierige Fälle',
          'Durchsichtige, bedruckte und sehr kleine Teile sind am schwierigsten. Dreh die Steine so, dass man die Noppen sieht: Auf der Seite liegend sieht ein Stein oft wie ein anderer aus.',
        ],
      ],
    },
  },
  classes: { title: 'Teile, die die App kennt', lead: 'Diese Teile werden auf einem Foto erkannt.' },
  submit: {
    title: 'Idee einsenden',
    lead: 'Zeig uns etwas, das du selbst entworfen hast. Es erscheint bei den Ideen in deinem Profil.',
    name: 'Wie heißt es?',
    photo: 'Foto deines Modells',
    photoHint: 'Foto auswählen',
    genre: 'Was ist es?',
    partCount: 'Aus wie vielen Teilen besteht es?',
    notes: 'Was sollten andere dazu wissen?',
    send: 'Einsenden',
    thanks: 'Danke!',
    thanksLead: 'Deine Idee steht jetzt in deinem Profil.',
    another: 'Noch eine einsenden',
    signIn:
      'Öffne die App einmal auf diesem Gerät und komm dann wieder: Die Idee muss wissen, wem sie gehört.',
    badPhoto: 'Dieses Foto lässt sich nicht lesen. Bitte wähle ein anderes.',
    largePhoto: 'Dieses Foto ist zu groß, höchstens 20 MB sind möglich. Bitte wähle ein anderes.',
    incomplete: 'Bitte gib einen Namen und ein Foto an.',
    failed: 'Das hat nicht geklappt. Bitte versuch es noch einmal.',
  },
  survey: {
    start: 'Mitmachen',
    title: 'Wie gefällt dir Stavlin?',
    lead: 'Zwei Fragen von uns, eine Minute. Deine Antworten bleiben auf dem Server, auf dem Stavlin läuft.',
    liking: 'Wie viel Spaß macht das Bauen damit?',
    marks: ['Keinen', 'Wenig', 'Es geht', 'Viel', 'Richtig viel'],
    missing: 'Was würde es besser machen?',
    send: 'Senden',
    thanks: 'Danke!',
    thanksLead: 'Deine Antwort ist gespeichert.',
  },
  offer: {
    title: 'Scans zum Ansehen',
    scans: 'Scans',
    parts: 'Teile',
    lead: 'Jemand zeigt dir seine Steine.',
    gone: 'Hier ist nichts mehr',
    goneLead: 'Diese Scans wurden übertragen oder zurückgenommen.',
  },
  signIn: {
    title: 'Bei Stavlin anmelden',
    lead: (provider) =>
      `${provider} ist hier nicht angebunden. Nimm eine E\u2011Mail-Adresse und ein Passwort nur für Stavlin, nicht das von ${provider}. Beides bewahrt der Server auf, auf dem Stavlin läuft.`,
    email: 'E\u2011Mail-Adresse',
    password: 'Passwort (mindestens 8 Zeichen)',
    agree: 'Zustimmen und weiter',
    wrong: 'Zu dieser Adresse gehört ein anderes Passwort, oder eins von beiden ist unvollständig.',
    done: 'Zurück zu deinen Steinen',
    doneLead: 'Du kannst dieses Fenster schließen.',
    failed: 'Das hat nicht geklappt',
    failedLead: 'Geh zurück zur App und versuch es noch mal.',
  },
  openApp: 'App öffnen',
}
