/*
 * Picks a member's code and server address, dropping its other fields.
 */
import type { Member } from '@/core/records/dealers';

export const serverOf = ({ uyekodu, sunucuadresi }: Partial<Member>) => ({ uyekodu, sunucuadresi });
