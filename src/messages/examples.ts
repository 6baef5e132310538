import type { Examples } from '@/core/registry';

export const examples: Examples = { Sms1001: { props: { cepTelNo: '0500 000 01 00' }, shows: 'Kontör' } };
