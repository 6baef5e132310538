import { data } from '@/core/data';
import type { RestaurantOrderRow } from '@/core/records/restaurant';
import type { AppServices } from '@/framework/appServices';
import { ALL_ROWS } from '@/restaurant/shared/restaurantData';
import type { Row } from '@/restaurant/shared/types';
import { type Platform, platformOf } from './deliveryOrder';

/** What becomes of an order, as the platform that it came from is told. */
type Progress = 'OnDelivery' | 'Delivered' | 'Cancelled';

const GETIR = { OnDelivery: 'siparisyolda', Delivered: 'siparisteslim', Cancelled: 'siparisiptal' };

interface PlatformReason {
  id: string;
  message: string;
}

const ACCOUNTS = {
  yemeksepeti: {
    right: 'rst.rst1910.00',
    read: 'rst_yemeksepeti_parametreleri_listele',
    update: 'rst_yemeksepeti_durum_guncelle',
    fields: ['ys_kullaniciad', 'ys_kullanicisifre'],
  },
  getiryemek: {
    right: 'rst.rst1920.00',
    read: 'rst_getiryemek_parametreleri_listele',
    update: 'rst_getiryemek_durum_guncelle',
    fields: ['gy_appsecretkey', 'gy_restoransecretkey'],
  },
};

/**
 * The platforms that orders come from; the server speaks to them. It wants the branch's passwords with each message:
 * they are kept here alone, for as long as the board is open.
 */
export class Platforms {
  private readonly accounts: Partial<Record<Platform, Row>> = {};

  constructor(private readonly app: AppServices) {}

  /** What couldn't be read is asked for again when it is needed. */
  private async fetchAccount(platform: Platform): Promise<Row> {
    const { right, read, fields } = ACCOUNTS[platform];
    if (!this.accounts[platform] && this.app.userSettings().hasRight(right)) {
      const params = {
        __where: [['_key_sis_sube', '=', data.ontanimli_sube_key]],
        ...(platform === 'yemeksepeti' && { __selectHeader: fields }),
      };
      const outcome = await this.app.callServer(read, { ...ALL_ROWS, params }, { silent: true });
      if (outcome.state === 'done') {
        const row: Row = outcome.reply.result?.[0] ?? {};
        this.accounts[platform] = Object.fromEntries(fields.map(field => [field, row[field]]));
      }
    }
    return this.accounts[platform] ?? {};
  }

  async fetchAccounts(): Promise<void> {
    await Promise.all([this.fetchAccount('yemeksepeti'), this.fetchAccount('getiryemek')]);
  }

  /**
   * Tells a platform how far its order is, and answers what it says; undefined if it couldn't be told. Orders that
   * came by phone have no platform.
   */
  async sendProgress(
    order: RestaurantOrderRow,
    progress: Progress,
    reason = '',
  ): Promise<string | undefined> {
    const platform = platformOf(order);
    if (!platform) return 'Durum güncellendi';
    const account = await this.fetchAccount(platform);
    const kart =
      platform === 'yemeksepeti'
        ? {
            orderId: order.yemeksepetisiparisno,
            state: progress,
            reason,
            username: account.ys_kullaniciad,
            password: account.ys_kullanicisifre,
          }
        : { foodOrderId: order.getiryemeksiparisno, state: GETIR[progress], ...account };
    return this.sendUpdate(platform, { _key: order._key, ...kart });
  }

  private async sendUpdate(platform: Platform, kart: Row): Promise<string | undefined> {
    const outcome = await this.app.callServer(ACCOUNTS[platform].update, { kart });
    if (outcome.state === 'unknown') this.app.showMessage('Platformdan yanıt alınamadı.', 'Warning');
    return outcome.state === 'done' ? outcome.reply.msg || 'Durum güncellendi' : undefined;
  }

  /** The reasons for which GetirYemek lets this order be cancelled; 'none' if it doesn't. */
  async fetchCancelReasons(
    order: RestaurantOrderRow,
  ): Promise<readonly PlatformReason[] | 'none' | undefined> {
    const account = await this.fetchAccount('getiryemek');
    const params = { foodOrderId: order.getiryemeksiparisno, ...account, state: 'iptalNedeniGetir' };
    const outcome = await this.app.callServer('rst_getiryemek_iptalnedeni_listele', { params });
    if (outcome.state !== 'done') return undefined;
    const { result } = outcome.reply;
    return Array.isArray(result) && result.length ? result : 'none';
  }

  cancelOrder(order: RestaurantOrderRow, reason: PlatformReason): Promise<string | undefined> {
    return this.sendUpdate('getiryemek', {
      _key: order._key,
      foodOrderId: order.getiryemeksiparisno,
      iptalMesaji: reason.message,
      iptalNedenId: reason.id,
      state: GETIR.Cancelled,
    });
  }
}
