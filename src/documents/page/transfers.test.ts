import { testRoad } from '../testing';
import { transfer } from './transfers';

test.each([
  ['done', 1],
  ['not done', 2],
])('an order taken over without an answer comes in once: %s', async (work, calls) => {
  const line = { _key: 0, _key_scf_siparis_kalemi: { _key: 9223365439785130005n }, miktar: '2' };
  let isIn = false;
  const document = () => ({
    result: {
      _key: 9223365439785130001n,
      _key_scf_carikart: { _key: isIn ? 7 : 0 },
      m_kalemler: isIn ? [line] : [],
    },
  });
  const tries: unknown[] = [];
  const { road } = await testRoad(
    { parameters: { sifType: 'FAT', sifTur: '3' } },
    {},
    {
      answers: {
        tsifm_getir: document,
        tsifm_fis_aktar(args) {
          isIn = work === 'done' || tries.length > 0;
          tries.push(args);
          return tries.length === 1 ? 'unknown' : document();
        },
      },
    },
  );
  await transfer(road, ['9'], 'siparisfisi');
  expect(tries).toHaveLength(calls);
  expect(road.session.lines).toHaveLength(1);
  // Whose document it is shows at once.
  expect(road.session.document!._key_scf_carikart._key).toBe(7);
});
