/** Our pages in the app store and on Instagram; undefined unless the build sets them. */
export const { VITE_STORE_URL: storeUrl, VITE_INSTAGRAM_URL: instagramUrl } = import.meta.env as Partial<
  Record<string, string>
>
