import type { SiteTexts } from './texts'

export const fr: SiteTexts = {
  articles: {
    eula: {
      title: 'Contrat de licence',
      lead: 'Les règles de Stavlin, sur une page.',
      sections: [
        [
          'Tu peux',
          'Utiliser l’appli aussi longtemps que tu veux\u00a0: pour toi, en famille, à l’école ou dans un club. Elle ne coûte rien.',
        ],
        [
          'Ce qui est à toi reste à toi',
          'Tes photos, tes modèles et tes scans t’appartiennent. En publiant une photo ou en proposant une idée, tu permets à l’appli de la montrer à toutes les personnes qui utilisent le même serveur Stavlin. Supprime la photo ou ton compte, et cette permission prend fin.',
        ],
        [
          'S’il te plaît, évite',
          'De publier ce qui n’est pas à toi, de gêner les autres ou de toucher à leurs scans et à leurs comptes. Les règles de la communauté en disent plus. La personne qui gère le serveur peut masquer ces publications et bloquer ces comptes.',
        ],
        [
          'Sans garantie',
          'L’appli reconnaît bien les briques, mais pas parfaitement, et elle est fournie telle quelle. Vérifie la liste avant de commander des pièces. Les petites pièces peuvent être avalées\u00a0: garde-les loin des jeunes enfants.',
        ],
        [
          'La fin',
          'Tu peux arrêter quand tu veux\u00a0: supprime ton compte dans les paramètres, et toutes tes données partent avec lui.',
        ],
      ],
    },
    'privacy-policy': {
      title: 'Politique de confidentialité',
      lead: 'Tout est gardé sur le serveur qui fait tourner Stavlin, et rien n’est vendu.',
      sections: [
        [
          'Ce qui est gardé',
          'Les photos de tes briques et les pièces trouvées dessus. Ton pseudo, ton pays et ta photo de profil. Si tu te connectes, ton adresse e\u2011mail. Tes publications, tes modèles, tes «\u00a0j’aime\u00a0», tes énigmes résolues et les personnes que tu suis. Tes réponses à nos questions.',
          'Pour trouver les erreurs, l’appli note aussi les écrans que tu ouvres, ce que tu y fais et ce qui n’a pas marché. Ces notes restent sur le même serveur et sont supprimées au bout d’un moment, au plus tard un jour après la suppression de ton compte.',
          'Ton navigateur garde un cookie qui permet au serveur de reconnaître ton téléphone.',
        ],
        [
          'Qui le voit',
          'Toutes les personnes qui utilisent le même serveur Stavlin voient ton nom, ta photo, ton pays, tes publications et tes modèles, qui tu suis, combien de pièces tu as réunies et tes énigmes résolues.',
          'Tes scans ne sont visibles que par toi, sauf si tu les transfères ou si tu partages un lien d’aperçu.',
          'La personne qui gère le serveur peut lire tout ce qui s’y trouve.',
          'Les notifications, si tu les autorises, arrivent chiffrées sur ton téléphone, par le service du fabricant de ton navigateur.',
        ],
        [
          'Les photos',
          'Avant d’être enregistrées, les photos perdent leurs informations cachées, comme le lieu de la prise de vue. Les briques sont reconnues sur le serveur, elles aussi.',
        ],
        [
          'À toi de choisir',
          'Supprime un scan, une photo ou une publication quand tu veux\u00a0: c’est définitif. «\u00a0Compte → Supprimer le compte\u00a0» efface tout ce qui t’appartient.',
        ],
      ],
    },
    'community-guidelines': {
      title: 'Règles de la communauté',
      lead: 'Ici, on construit à tout âge. Cinq choses pour que l’endroit reste agréable.',
      sections: [
        [
          'Montre ce que tu as construit',
          'Une photo va avec l’idée que tu as construite. Tu as changé quelque chose en route\u202f? Encore mieux.',
        ],
        ['Prends la photo toi-même', 'Les images du web ou d’un autre profil n’ont pas leur place ici.'],
        [
          'Pas de personnes',
          'Pas de visages, d’adresses ni de noms d’école, même les tiens. Les stars, ce sont tes briques.',
        ],
        ['Sois sympa', 'Rien de haineux, de violent, de sexuel ou d’effrayant, et pas de publicité.'],
        [
          'Signale ce qui gêne',
          'Ouvre le menu de la publication et choisis «\u00a0Signaler\u00a0». Tu ne la verras plus, et la personne qui gère le serveur pourra lire ton signalement. Tu peux aussi bloquer tout ce que quelqu’un publie.',
        ],
      ],
    },
    about: {
      title: 'À propos de Stavlin',
      lead: 'Étale tes briques, prends une photo, construis quelque chose de nouveau.',
      sections: [
        [
          'Comment ça marche',
          'Stavlin trouve les briques de ta photo et te montre ce que tu peux construire avec, notice comprise, page après page.',
          'Garde tes tas triés dans des pochettes, et ils comptent tous ensemble. Plus de briques, plus d’idées.',
        ],
        [
          'Tout sur un seul serveur',
          'L’appli, son catalogue et la reconnaissance des briques tournent sur un seul ordinateur, sans cloud. Et même sans Internet.',
        ],
        [
          'Brique par brique',
          'Chaque modèle est conçu brique par brique, et chaque image montre exactement les briques qu’il te faut.',
        ],
      ],
    },
    errors: {
      title: 'Quand une brique n’est pas la bonne',
      lead: 'La reconnaissance est bonne, mais pas parfaite. Voici ce qui aide.',
      sections: [
        [
          'Une meilleure photo',
          'Étale les briques pour qu’aucune n’en recouvre une autre. Choisis une surface unie, d’une couleur que tes briques n’ont pas.',
          'Une lumière douce et uniforme est idéale. Tiens le téléphone à plat au-dessus du tas, avec toutes les briques dans l’image.',
        ],
        [
          'Mauvaise pièce ou mauvaise couleur',
          'Appuie longuement sur la brique et change sa forme ou sa couleur. Les meilleures suggestions sont en tête.',
        ],
        [
          'Une brique manque',
          'Dans le menu, choisis «\u00a0Vérifier les briques\u00a0» et trace un cadre autour de la brique.',
        ],
        ['Ce n’est pas une brique', 'Retire-la du tas. Elle ne compte plus pour aucune idée.'],
        [
          'Les cas difficiles',
          'Les pièces transparentes, imprimées ou toutes petites sont les plus difficiles. Tourne les briques pour montrer leurs tenons\u00a0: couchée sur le côté, une brique ressemble souvent à une autre.',
        ],
      ],
    },
  },
  classes: { title: 'Les pièces que l’appli connaît', lead: 'Ces pièces sont reconnues sur une photo.' },
  submit: {
    title: 'Proposer une idée',
    lead: 'Montre-nous quelque chose que tu as conçu toi-même. Tu le retrouveras parmi les idées de ton profil.',
    name: 'Comment ça s’appelle\u202f?',
    photo: 'Photo de ton modèle',
    photoHint: 'Choisis une photo',
    genre: 'Qu’est-ce que c’est\u202f?',
    partCount: 'Combien de pièces\u202f?',
    notes: 'Quelque chose à savoir pour le construire\u202f?',
    send: 'Envoyer',
    thanks: 'Merci\u202f!',
    thanksLead: 'Ton idée est maintenant dans ton profil.',
    another: 'En proposer une autre',
    signIn: 'Ouvre l’appli une fois sur cet appareil, puis reviens\u00a0: l’idée doit savoir à qui elle est.',
    badPhoto: 'Impossible de lire cette photo. Choisis-en une autre.',
    largePhoto: 'Cette photo est trop lourde\u00a0: 20\u00a0Mo au maximum. Choisis-en une autre.',
    incomplete: 'Ajoute un nom et une photo.',
    failed: 'Ça n’a pas marché. Réessaie.',
  },
  survey: {
    start: 'Répondre',
    title: 'Stavlin te plaît\u202f?',
    lead: 'Deux petites questions, une minute. Tes réponses restent sur le serveur qui fait tourner Stavlin.',
    liking: 'Construire avec l’appli, c’est amusant\u202f?',
    marks: ['Pas du tout', 'Un peu', 'Ça va', 'Bien', 'Génial'],
    missing: 'Qu’est-ce qui la rendrait meilleure\u202f?',
    send: 'Envoyer',
    thanks: 'Merci\u202f!',
    thanksLead: 'Ta réponse est enregistrée.',
  },
  offer: {
    title: 'Des scans à regarder',
    scans: 'Scans',
    parts: 'Pièces',
    lead: 'Quelqu’un te montre ses briques.',
    gone: 'Il n’y a plus rien ici',
    goneLead: 'Ces scans ont été transférés ou repris.',
  },
  signIn: {
    title: 'Se connecter à Stavlin',
    lead: (provider) =>
      `${provider} n’est pas relié ici. Utilise une adresse e\u2011mail et un mot de passe rien que pour Stavlin, pas celui de ${provider}. Les deux sont gardés par le serveur qui fait tourner Stavlin.`,
    email: 'Adresse e\u2011mail',
    password: 'Mot de passe (au moins 8 caractères)',
    agree: 'Accepter et continuer',
    wrong: 'Cette adresse a un autre mot de passe, ou l’un des deux est incomplet.',
    done: 'Retour à tes briques',
    doneLead: 'Tu peux fermer cette fenêtre.',
    failed: 'Ça n’a pas marché',
    failedLead: 'Retourne dans l’appli et réessaie.',
  },
  openApp: 'Ouvrir l’appli',
}
