// 連接埠結帳單：一行 32 個字母寬，中文字算兩個。自訂時請將此檔複製為 prg/rptset1.js 至 rptset4.js。
// port.write(文字或位元組陣列)   lines 明細，例如 lines[0].goodname   values 其他資料，例如 values.ntamount
const WIDTH = 32;
const width = text => [...text].reduce((sum, c) => sum + (c > "\xff" ? 2 : 1), 0);
const line = (left, right = "") =>
    port.write(left + " ".repeat(Math.max(1, WIDTH - width(left) - width(right))) + right + "\r\n");
const centre = text => line(" ".repeat(Math.max(0, (WIDTH - width(text)) / 2)) + text);
const number = (value, decimals) => value.toFixed(decimals).replace(/\B(?=(\d{3})+(?!\d))/, ",");
const amount = value => number(value, values.camodec);
const optional = (caption, value) => value && line(caption, typeof value == "number" ? amount(value) : value);

port.write([27, 64]); // 印表機回到初始狀態
centre(values.ctitle);
line("單號 " + values.ctradeno, values.cuseno);
line(values.dtradedate + " " + values.ctradetime, values.csalesname);
optional("發票", values.crecpno);
optional("客戶", values.cctmname);
line("-".repeat(WIDTH));
for (const item of lines) {
    line(item.goodname + " " + item.rem);
    line("  " + number(item.tradeqty, values.cqtydec) + " x " + number(item.saleprice, values.cpridec),
         amount(item.gamount));
}
line("-".repeat(WIDTH));
line("小計", amount(values.namount));
line("稅金", amount(values.ntax));
line("總計", amount(values.ntamount));
optional("現金", values.ncashpay);
optional("刷卡", values.ncrdpay);
optional("其它付款", values.nothpay);
optional("找零", values.nretcash);
port.write(values.cpayrem);
port.write("\r\n\r\n\r\n\r\n");
