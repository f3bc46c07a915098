/** A heading with its paragraphs. */
type Section = readonly [heading: string, ...paragraphs: string[]]

interface Article {
  readonly title: string
  readonly lead: string
  readonly sections: readonly Section[]
}

export interface SiteTexts {
  readonly articles: {
    readonly eula: Article
    readonly 'privacy-policy': Article
    readonly 'community-guidelines': Article
    readonly about: Article
    readonly errors: Article
  }
  readonly classes: { readonly title: string; readonly lead: string }
  readonly submit: {
    readonly title: string
    readonly lead: string
    readonly name: string
    readonly photo: string
    readonly photoHint: string
    readonly genre: string
    readonly partCount: string
    readonly notes: string
    readonly send: string
    readonly thanks: string
    readonly thanksLead: string
    readonly another: string
    readonly signIn: string
    readonly badPhoto: string
    readonly largePhoto: string
    readonly incomplete: string
    readonly failed: string
  }
  readonly survey: {
    /** Button of the banner that leads to the survey. */
    readonly start: string
    readonly title: string
    readonly lead: string
    readonly liking: string
    /** Answers that users can choose, from worst to best. */
    readonly marks: readonly [string, string, string, string, string]
    readonly missing: string
    readonly send: string
    readonly thanks: string
    readonly thanksLead: string
  }
  readonly offer: {
    readonly title: string
    readonly scans: string
    readonly parts: string
    readonly lead: string
    readonly gone: string
    readonly goneLead: string
  }
  readonly signIn: {
    readonly title: string
    readonly lead: (provider: string) => string
    readonly email: string
    readonly password: string
    readonly agree: string
    /** Shown if the e-mail address is invalid or the password is wrong. */
    readonly wrong: string
    readonly done: string
    readonly doneLead: string
    readonly failed: string
    readonly failedLead: string
  }
  readonly openApp: string
}
