/** Pages of our site that the server renders itself. Any other single word in an address is a username. */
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
