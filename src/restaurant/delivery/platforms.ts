import { data } from '@/core/data';
import type { RestaurantOrderRow } from '@/core/records/restaurant';
import type { AppServices } from '@/framework/appServices';
import { ALL_ROWS } from '@/restaurant/shared/restaurantData';
import type { Row } from '@/restaurant/shared/types';
import { type Platform, platformOf } from './deliveryOrder';

/** How far an order is, as its platform is told. */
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
 * Tells platforms such as Yemeksepeti how far their orders are. The server wants the branch's passwords with each call;
 * they are only in memory.
 */
export class Platforms {
  private readonly accounts: Partial<Record<Platform, Row>> = {};

  constructor(private readonly app: AppServices) {}

  /**
   * Returns the branch's user and password at a platform, under the server's field names. Fetches them the first time,
   * then has them in memory. {} without the right or an answer, which nobody is told; the next call tries again.
   */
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

  /** Fetches the passwords of all platforms. */
  async fetchAccounts(): Promise<void> {
    await Promise.all([this.fetchAccount('yemeksepeti'), this.fetchAccount('getiryemek')]);
  }

  /**
   * Tells a platform how far its order is, and returns the text to show the courier. Undefined if that failed; he was
   * told. For an order that came by phone it sends nothing, and returns a text all the same. `reason`: why it is
   * cancelled; only Yemeksepeti gets it.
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

  /** Sends an update to a platform, and returns its answer. Undefined if that failed, after telling the courier. */
  private async sendUpdate(platform: Platform, kart: Row): Promise<string | undefined> {
    const outcome = await this.app.callServer(ACCOUNTS[platform].update, { kart });
    if (outcome.state === 'unknown') this.app.showMessage('Platformdan yanıt alınamadı.', 'Warning');
    return outcome.state === 'done' ? outcome.reply.msg || 'Durum güncellendi' : undefined;
  }

  /**
   * Fetches the reasons for which GetirYemek lets this order be cancelled; "none" if it can't be cancelled there.
   * Undefined without an answer, of which the courier was told.
   */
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

  /**
   * Cancels an order at GetirYemek for this reason, and returns the text to show the courier. Undefined if that failed;
   * he was told.
   */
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
