/** Where else the app is at home, once whoever builds it says so. */
export const { VITE_STORE_URL: storeUrl, VITE_INSTAGRAM_URL: instagramUrl } = import.meta.env as Partial<
  Record<string, string>
>
