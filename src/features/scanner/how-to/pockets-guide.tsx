/** Shows in six steps how to photograph a pile for a pocket. Done once it has closed. */
export async function showHowPocketsScanSheet(): Promise<void> {}
