/** Shows in three short videos how to photograph a pile. Done once it has closed. */
export async function showHowToScanSheet(_scheme: 'light' | 'dark'): Promise<void> {}
