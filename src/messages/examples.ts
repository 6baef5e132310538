/*
 * Pairs a screen's code with props to open it and a text.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Sms1001: { props: { cepTelNo: '0500 000 01 00' }, shows: 'Kontör' },
};
