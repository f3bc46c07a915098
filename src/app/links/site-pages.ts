/** Pages of our site that the server draws itself. All other single words in an address are names of users. */
export const sitePages = [
  'submit',
  'about',
  'eula',
  'privacy-policy',
  'community-guidelines',
  'errors',
  'classes',
  'survey',
]
