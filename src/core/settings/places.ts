/** Where else the app is at home, once whoever builds it says so. */
export const { VITE_STORE_URL: store, VITE_INSTAGRAM_URL: instagram } = import.meta.env as Partial<
  Record<string, string>
>
