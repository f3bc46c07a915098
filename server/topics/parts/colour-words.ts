/** Colour words in the form that `toSearchWords` returns: in lower case and without accents. */
const colourPatterns = {
  en: /^(?:reds?|oranges?|yellows?|blues?|greens?|turquoises?|browns?|tan|purples?|violet|pinks?|blacks?|gr[ae]ys?|whites?|clear|transparent|light|dark)$/,
  de: /^(?:hell|dunkel)?(?:rot|orange|gelb|blau|grue?n|tue?rkis|braun|beige|lila|violett|pink|rosa|schwarz|grau|weiss|durchsichtig|transparent)(?:e[mnrs]?)?$|^(?:hell|dunkel)(?:e[mnrs]?)?$/,
  es: /^(?:roj[oa]|naranja|amarill[oa]|azul|verde|turquesa|marron|morad[oa]|violeta|rosa|negr[oa]|gris|blanc[oa]|clar[oa]|oscur[oa]|transparente)(?:e?s)?$/,
  fr: /^(?:rouge|orange|jaune|bleue?|verte?|turquoise|marron|brune?|violet(?:te)?|rose|noire?|grise?|blanc(?:he)?|claire?|foncee?|transparente?)s?$/,
  ru: /^(?:(?:светл|темн)о)?(?:красн|оранжев|желт|син|голуб|зелен|бирюзов|коричнев|бежев|фиолетов|розов|черн|сер|бел|прозрачн|светл|темн)(?:о|[аеиоуыюягмх]{2,3})$/,
}

const chineseColours = /[浅深]?(?:粉红|透明|[红橙黄蓝绿青棕紫粉黑灰白])色?/g

/** Removes the colours from a search such as "a red 2×4", because the catalogue lists each part only once. */
export function removeColourWords(words: readonly string[]): string[] {
  return words
    .map((word) => word.replace(chineseColours, ''))
    .filter((word) => word && !Object.values(colourPatterns).some((colour) => colour.test(word)))
}
