/** Sets the client up, in its order, before the host says that it is ready. */
export async function APPSetup(): Promise<void> {}
