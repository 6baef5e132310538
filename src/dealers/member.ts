import type { Row } from '@/framework/list/types';

/** One company that runs the ERP, as the member list hands it on. */
export interface Member extends Row {
  uyekodu?: string;
  firmaunvani?: string;
  sozlesmeno?: string;
  sunucuadresi?: string;
  bayi?: string;
  sunucuturu?: string;
  uyeliktarihi?: string;
}

export const serverOf = ({ uyekodu, sunucuadresi }: Member) => ({ uyekodu, sunucuadresi });
