/** A page is as new as its server: nothing to fetch. */
export const synchronise = async (_channel: string | undefined, _onDownload: () => void): Promise<void> => {};
