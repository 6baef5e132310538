import type { Member } from '@/core/records/dealers';

export const serverParameters = ({ uyekodu, sunucuadresi }: Partial<Member>) => ({ uyekodu, sunucuadresi });
