/*
 * Holds cases for the meeting note form as data: each gives the parameters it opens with, the
 * edits made in it, and either values expected in the saved body or the message expected instead.
 * Together they cover what is taken over from a task or an offer, what a change of account
 * empties, and the required text.
 */
import type { FormCase } from '@/framework/form/testing';

const form = 'Gts2001';

/**
 * Long keys are written as bigints because they exceed 2^53. Ordinary numbers of this size lie
 * 1024 apart, so keys ending in 5 and 6 couldn't both be exact. An emptied link is expected as 0
 * in the body, not as null.
 */
export const cases: FormCase[] = [
  {
    form,
    does: 'a note for a task keeps its account, its task and the main currency',
    mode: 'New',
    parameters: {
      isGorevList: true,
      gorevno: { _key: 9223365439785130007n, gorevno: 'G7' },
      carikartkodu: { _key: 9223365439785130005n },
    },
    edits: { note: 'Arandı' },
    body: {
      note: 'Arandı',
      _key_gts_gorev: 9223365439785130007n,
      _key_scf_carikart: 9223365439785130005n,
      _key_sis_kullanici: 1,
    },
  },
  {
    form,
    does: 'a note about an offer belongs to it and to its account',
    mode: 'New',
    parameters: {
      _key_scf_teklif: { _key: 9223365439785130009n, fisno: 'T9' },
      _key_scf_carikart: { _key: 9223365439785130005n },
    },
    edits: { note: 'Arandı' },
    body: { _key_scf_teklif: 9223365439785130009n, _key_scf_carikart: 9223365439785130005n },
  },
  {
    form,
    does: 'a note about another customer leaves the offer, the order and the service form to the one before',
    mode: 'New',
    parameters: {
      _key_scf_teklif: { _key: 9223365439785130009n, fisno: 'T9' },
      _key_scf_siparis: { _key: 9223365439785130010n, fisno: 'S9' },
      _key_shy_servisformu: { _key: 9223365439785130011n, fisno: 'F9' },
      _key_scf_carikart: { _key: 9223365439785130005n },
    },
    edits: { _key_scf_carikart: { _key: 9223365439785130006n }, note: 'Arandı' },
    body: { _key_scf_teklif: 0, _key_scf_siparis: 0, _key_shy_servisformu: 0 },
  },
  {
    form,
    does: 'says something',
    mode: 'New',
    edits: { note: ' ' },
    expectedMessage: 'Görüşme notu boş bırakılmamalıdır!',
  },
];
