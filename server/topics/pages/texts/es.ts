import type { SiteTexts } from './texts'

export const es: SiteTexts = {
  articles: {
    eula: {
      title: 'Licencia de uso',
      lead: 'Las reglas para usar Stavlin, en una página.',
      sections: [
        [
          'Puedes',
          'Usar la app todo el tiempo que quieras: por tu cuenta, en familia, en la escuela o en un club. No cuesta nada.',
        ],
        [
          'Lo tuyo sigue siendo tuyo',
          'Tus fotos, modelos y escaneos te pertenecen. Al publicar una foto o enviar una idea permites que la app la muestre a quienes usan el mismo servidor de Stavlin. Si borras la foto o tu cuenta, ese permiso termina.',
        ],
        [
          'Por favor, evita',
          'Publicar lo que no es tuyo, molestar a otras personas o intentar entrar en sus escaneos y cuentas. Las normas de la comunidad lo explican mejor. Quien administra el servidor puede ocultar esas publicaciones y bloquear esas cuentas.',
        ],
        [
          'Sin garantías',
          'La app reconoce bien las piezas, pero no a la perfección, y se ofrece tal como es. Revisa la lista antes de pedir piezas con ella. Las piezas pequeñas se pueden tragar: mantenlas lejos de los niños pequeños.',
        ],
        [
          'El final',
          'Puedes dejarlo cuando quieras: borra tu cuenta en los ajustes y todos tus datos se irán con ella.',
        ],
      ],
    },
    'privacy-policy': {
      title: 'Política de privacidad',
      lead: 'Todo se guarda en el servidor donde funciona Stavlin y no se vende nada.',
      sections: [
        [
          'Qué se guarda',
          'Las fotos de tus piezas y lo que se encuentra en ellas. Tu nombre de usuario, tu país y tu foto de perfil. Si inicias sesión, tu correo electrónico. Tus publicaciones, modelos, me gusta, puzles resueltos y a quién sigues. Tus respuestas a nuestras preguntas.',
          'Para encontrar errores, la app también anota qué pantallas abres, qué haces en ellas y qué ha fallado. Esas notas se quedan en el mismo servidor y se borran con el tiempo y, como muy tarde, un día después de borrar tu cuenta.',
          'Tu navegador guarda una cookie con la que el servidor reconoce tu teléfono.',
        ],
        [
          'Quién lo ve',
          'Quienes usan el mismo servidor de Stavlin ven tu nombre, tu foto, tu país, tus publicaciones y modelos, a quién sigues, cuántas piezas has reunido y tus puzles resueltos.',
          'Tus escaneos solo los ves tú, a menos que los transfieras o compartas un enlace de vista previa.',
          'Quien administra el servidor puede leer todo lo que hay en él.',
          'Las notificaciones, si las permites, llegan cifradas a tu teléfono a través del servicio del fabricante de tu navegador.',
        ],
        [
          'Fotos',
          'Antes de guardarse, las fotos pierden sus datos ocultos, como el lugar donde se hicieron. Las piezas también se reconocen en el servidor.',
        ],
        [
          'Tú decides',
          'Borra un escaneo, una foto o una publicación cuando quieras, y desaparecerá. «Cuenta → Borrar cuenta» elimina todo lo que es tuyo.',
        ],
      ],
    },
    'community-guidelines': {
      title: 'Normas de la comunidad',
      lead: 'Aquí construye gente de todas las edades. Cinco cosas hacen que siga siendo un buen lugar.',
      sections: [
        [
          'Enseña lo que has construido',
          'Cada foto va con la idea que has construido. ¿Cambiaste algo por el camino? Mejor todavía.',
        ],
        ['Haz tú la foto', 'Las imágenes de internet o de otros perfiles no van aquí.'],
        [
          'Sin personas',
          'Nada de caras, direcciones ni nombres de escuelas, tampoco los tuyos. Las estrellas son tus piezas.',
        ],
        ['Sé amable', 'Nada de odio, violencia, sexo o miedo, y nada de publicidad.'],
        [
          'Denuncia lo que no encaje',
          'Abre el menú de la publicación y elige «Denunciar». No volverás a verla y quien administra el servidor podrá leer tu denuncia. También puedes bloquear todo lo que publica una persona.',
        ],
      ],
    },
    about: {
      title: 'Sobre Stavlin',
      lead: 'Extiende tus piezas, haz una foto y construye algo nuevo.',
      sections: [
        [
          'Cómo funciona',
          'Stavlin encuentra las piezas de tu foto y te enseña qué puedes construir con ellas, con instrucciones página a página.',
          'Guarda los montones ordenados como pockets y contarán todos juntos. Más piezas, más ideas.',
        ],
        [
          'Todo en un servidor',
          'La app, su catálogo y el reconocimiento de piezas funcionan en un solo equipo, sin nube. También sin internet.',
        ],
        [
          'Pieza a pieza',
          'Cada modelo está diseñado pieza a pieza, y cada imagen muestra exactamente las piezas que necesitas.',
        ],
      ],
    },
    errors: {
      title: 'Cuando una pieza no es la correcta',
      lead: 'El reconocimiento es bueno, pero no perfecto. Esto ayuda.',
      sections: [
        [
          'Una foto mejor',
          'Extiende las piezas para que ninguna quede encima de otra. Usa una superficie lisa de un color que tus piezas no tengan.',
          'Lo mejor es una luz suave y uniforme. Sujeta el teléfono en horizontal sobre el montón, con todas las piezas en la imagen.',
        ],
        [
          'Pieza o color equivocados',
          'Mantén pulsada la pieza y cambia su forma o su color. Las opciones más probables salen primero.',
        ],
        ['Falta una pieza', 'En el menú, elige «Revisar piezas» y dibuja un recuadro alrededor de la pieza.'],
        ['Eso no es una pieza', 'Quítalo del montón. Dejará de contar para las ideas.'],
        [
          'Casos difíciles',
          'Las piezas transparentes, con dibujos o muy pequeñas son las más difíciles. Gíralas para que se vean los circulitos de arriba: de lado, una pieza suele parecerse a otra.',
        ],
      ],
    },
  },
  classes: { title: 'Piezas que conoce la app', lead: 'Estas piezas se reconocen en una foto.' },
  submit: {
    title: 'Enviar una idea',
    lead: 'Enséñanos algo que hayas diseñado tú. Aparecerá entre las ideas de tu perfil.',
    name: '¿Cómo se llama?',
    photo: 'Foto de tu modelo',
    photoHint: 'Elige una foto',
    genre: '¿Qué es?',
    partCount: '¿Cuántas piezas tiene?',
    notes: '¿Algo que deban saber quienes lo construyan?',
    send: 'Enviar',
    thanks: '¡Gracias!',
    thanksLead: 'Tu idea ya está en tu perfil.',
    another: 'Enviar otra',
    signIn: 'Abre la app una vez en este dispositivo y vuelve: la idea necesita saber de quién es.',
    badPhoto: 'No se puede leer esta foto. Elige otra, por favor.',
    largePhoto: 'Esta foto es demasiado grande: 20 MB como máximo. Elige otra, por favor.',
    incomplete: 'Añade un nombre y una foto, por favor.',
    failed: 'No ha funcionado. Inténtalo otra vez.',
  },
  survey: {
    start: 'Responder',
    title: '¿Te gusta Stavlin?',
    lead: 'Dos preguntas nuestras, un minuto. Tus respuestas se quedan en el servidor donde funciona Stavlin.',
    liking: '¿Cuánto te diviertes construyendo con la app?',
    marks: ['Nada', 'Un poco', 'Normal', 'Bastante', 'Muchísimo'],
    missing: '¿Qué la haría mejor?',
    send: 'Enviar',
    thanks: '¡Gracias!',
    thanksLead: 'Tu respuesta está guardada.',
  },
  offer: {
    title: 'Escaneos para ver',
    scans: 'Escaneos',
    parts: 'Piezas',
    lead: 'Alguien te enseña sus piezas.',
    gone: 'Aquí ya no hay nada',
    goneLead: 'Estos escaneos se han transferido o retirado.',
  },
  signIn: {
    title: 'Inicia sesión en Stavlin',
    lead: (provider) =>
      `${provider} no está conectado aquí. Usa un correo y una contraseña solo para Stavlin, no la de ${provider}. Los dos los guarda el servidor donde funciona Stavlin.`,
    email: 'Correo electrónico',
    password: 'Contraseña (al menos 8 caracteres)',
    agree: 'Aceptar y continuar',
    wrong: 'Esta dirección tiene otra contraseña, o falta algo en una de las dos.',
    done: 'De vuelta a tus piezas',
    doneLead: 'Puedes cerrar esta ventana.',
    failed: 'No ha funcionado',
    failedLead: 'Vuelve a la app e inténtalo de nuevo.',
  },
  openApp: 'Abrir la app',
}
