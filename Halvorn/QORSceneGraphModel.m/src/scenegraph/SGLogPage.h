#pragma once

// What the HTML log begins with. It refers to nothing outside of itself.
inline constexpr char SGLogPageHeader[] = R"html(<html><head><meta charset="UTF-8">
<script language="javascript">
function getParentRecursive(id, list) {
  const element = document.getElementById(id);
  if (element.className !== "panel") return list;
  list.push(element);
  const parent = element.parentElement;
  return parent.className === "panel" ? getParentRecursive(parent.id, list) : list;
}
function switchVisible(id) {
  const panel = document.getElementById("grp" + id);
  if (panel.style.display === "block") {
    panel.style.maxHeight = null;
    setTimeout(() => { panel.style.display = "none"; }, 400);
    return;
  }
  panel.style.display = "block";
  let height = 0;
  for (const enclosing of getParentRecursive(panel.id, [])) {
    height += enclosing.scrollHeight;
    enclosing.style.maxHeight = height + "px";
  }
}
</script><style type="text/css">
html { background: #fff; }
body { margin: 50px 0 50px 10%; font: 12px 'Roboto Mono', monospace; background: #fafafa; width: 80%;
  box-shadow: 0 10px 20px rgba(0,0,0,0.19), 0 6px 6px rgba(0,0,0,0.23); border-radius: 4px; }
body div { margin: 5px; }
.accordion { background: #ffffff; color: #444; cursor: pointer; padding: 6px 24px; width: calc(100% - 62px);
  text-align: left; font: 14px 'Roboto Mono', monospace; border-radius: 2px; line-height: 36px;
  box-shadow: 0 1px 3px rgba(0,0,0,0.12), 0 1px 2px rgba(0,0,0,0.24);
  transition: all 0.3s cubic-bezier(.25,.8,.25,1); }
.accordion.active, .accordion:hover { background: #BBDEFB;
  box-shadow: 0 3px 6px rgba(0,0,0,0.16), 0 3px 6px rgba(0,0,0,0.23); }
.expand-button { float: right; background: transparent; color: #757575; border: none; outline: none;
  margin: 0; padding: 0; line-height: 36px; }
div.panel { margin: 0; padding: 0 0 0 18px; background: white; max-height: 0; overflow: hidden;
  transition: all 0.4s ease-out; }
div:not(#desc):not(.panel):not(.accordion) { padding: 12px 24px; background: #fafafa; margin-top: 0;
  margin-bottom: 0; font-size: 12px; font-weight: normal; border-bottom: 1px solid #e0e0e0; }
div#desc { margin: 0 0 7.5px; width: 100%; height: 100px; background: #FFC107; border-radius: 4px 4px 0 0; }
div#desc h2 { margin: 0; padding: 0; width: 100%; text-align: center; line-height: 100px; font-size: 50px; }
</style></head><body><div id="desc"><h2>SG_LOG</h2></div>
)html";
