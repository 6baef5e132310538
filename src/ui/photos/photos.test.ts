import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { files } from '@/platform/files';
import { hasUsersPhotoAt, nextPosition, type Photo, positionsAfterSwap, sortPhotos } from './photos';
import { pickPhotoFiles, pickPhotos } from './pickPhotos';

jest.mock('expo-image-picker', () => ({
  __esModule: true,
  requestCameraPermissionsAsync: async () => {},
}));

const album = (...positions: (number | string)[]): Photo[] =>
  positions.map((order_id, at) => ({
    _key: at + 1,
    order_id,
    kayitturu: 'scf_stokkart',
    _key_kayit: 9223365439785130009n,
    aws_url_full: '',
  }));

test.each([
  [[], 1],
  [[1, 2, 3], 4],
  [[1, 3], 4],
  [['2.0000000000', '10'], 11],
])('the next position after %j is %i', (positions, next) => {
  expect(nextPosition(album(...positions))).toBe(next);
});

test.each([
  ['two photos take each other’s place', [1, 2, 5], 0, 2, [3, 2, 1], 2],
  ['neighbours', [1, 2, 5], 0, 1, [2, 1, 3], 2],
  ['photos with the same position', [4, 4, 4], 0, 1, [2, 1, 3], 2],
])('%s', (_, positions, a, b, order, calls) => {
  const photos = album(...positions);
  const changes = positionsAfterSwap(photos, a, b);
  expect(changes).toHaveLength(calls);
  const after = photos.map(photo => ({
    ...photo,
    order_id: changes.find(change => change.photo === photo)?.order_id ?? photo.order_id,
  }));
  expect(sortPhotos(after).map(photo => photo._key)).toEqual(order);
});

test.each([
  ['a colleague’s photo took its place', [...album(1), { ...album(2)[0]!, _user: 8 }], false],
  ['nothing is in its place', album(1), false],
  ['it is in its place', album(1, 2), true],
])('whether a photo has arrived: %s', (_, photos, arrived) => {
  data.kullaniciKey = '7';
  expect(hasUsersPhotoAt(photos, 2)).toBe(arrived);
});

test('the user is told that the camera is not permitted, or a file is no picture', async () => {
  const picker = jest.requireMock('expo-image-picker');
  picker.launchImageLibraryAsync = async () => Promise.reject(new Error('Unsupported file type'));
  picker.launchCameraAsync = async () => Promise.reject(new Error('Missing camera permission'));
  expect(await pickPhotos('gallery')).toEqual([]);
  expect(infoPanel.msg).toContain('Yalnızca resim');
  expect(await pickPhotos('camera')).toEqual([]);
  expect(infoPanel.msg).toContain('Kamera açılamadı');
});

test('the user is told that a chosen photo can’t be read', async () => {
  const picker = jest.requireMock('expo-image-picker');
  const assets = [{ uri: 'file:///gone.jpg', fileName: 'gone.jpg', mimeType: 'image/jpeg' }];
  picker.launchImageLibraryAsync = async () => ({ canceled: false, assets });
  jest.spyOn(files, 'readUri').mockRejectedValue(new Error('No such file'));
  expect(await pickPhotoFiles('gallery')).toEqual([]);
  expect(infoPanel.msg).toContain('Dosya açılamadı!');
});
