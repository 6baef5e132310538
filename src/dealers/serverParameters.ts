import type { Member } from '@/core/records/dealers';

/** Returns what the server needs to reach a member's own server. */
export const serverParameters = ({ uyekodu, sunucuadresi }: Partial<Member>) => ({ uyekodu, sunucuadresi });
