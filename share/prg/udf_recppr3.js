// 連接埠三聯式發票：一行 34 個字母寬，中文字算兩個。自訂時請將此檔複製為 prg/udf_recppr3.js。
// port.write(文字或位元組陣列)   lines 補滿整頁的明細，例如 lines[0].goodname2   values 其他資料，例如 values.ntamount
const WIDTH = 34;
const setting = position => Number(getNmark("6", position, 2));
const [NAME, ...NUMBERS] = getNmark("6", 143, 1) == "1" ? [144, 146, 148, 150].map(setting) : [16, 5, 6, 7];

const width = text => [...text].reduce((sum, c) => sum + (c > "\x7f" ? 2 : 1), 0);
const blanks = count => " ".repeat(Math.max(0, count));
const cut = (text, room) => width(text) <= room ? text : cut([...text].slice(0, -1).join(""), room);
const line = text => port.write(cut(text, WIDTH) + "\r\n");
// 數字一定印全，讓位的是左邊的文字。
const twoSides = (left, right) => {
    const shown = cut(left, Math.max(0, WIDTH - width(right)));
    port.write(shown + blanks(WIDTH - width(shown) - width(right)) + right + "\r\n");
};
const total = (caption, amount) => twoSides(caption, amount.toFixed(values.camodec));

function item(row) {
    if (row.tradeqty === "") return line(row.goodname2);
    const numbers = [row.tradeqty.toFixed(values.cqtydec), row.saleprice.toFixed(values.cpridec),
                     row.gamount.toFixed(values.camodec)];
    twoSides(cut(row.goodname2, NAME), numbers.map((text, i) => (" " + text).padStart(NUMBERS[i])).join(""));
}

port.write([27, 64]); // 印表機回到初始狀態
for (let page = 1; page <= values.lnpagecount; ++page) {
    twoSides(values["crecpno" + page], values.dtradedate);
    twoSides("單號:" + values.ctradeno, "頁:" + page + "/" + values.lnpagecount);
    line("統編:" + values.cidno);
    line("買受人:" + values.cctmname);
    lines.filter(row => row.npage == page).forEach(item);
    if (page < values.lnpagecount) {
        twoSides("", "*續下頁*");
    } else {
        total("銷售額:", values.namount);
        total("營業稅:", values.ntax);
        total("總計:", values.ntamount);
        line(values.ccapprice);
    }
    port.write([12]); // 換頁
}
